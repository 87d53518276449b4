/*
 * Lets organisers save, publish, take offline and delete their activities. `saveActivity` turns
 * the form into columns, compares them with the stored row and writes them. If the activity is to
 * be public, it then checks the merged row, creates the group chat and completes the publication,
 * in this order. Drafts skip the checks for title, times, fee and deadline. Changes to stored rows
 * made here go through `update`, which merges `data` instead of replacing it.
 */
import type { ActivityForm } from '#shared/activityForm'
import { GROUP_ROLE } from '#shared/messages'
import { toFen } from '#shared/money'
import { ACTIVITY_STATE } from '#shared/states'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import type { Save } from '../../http/saves'
import { dayEnd, parseTime, timeText, type TimeZone } from '../../time'
import { isVerifiedEnterprise } from '../accounts/verification'
import { CHOICE } from '../choices'
import { cleanHtml } from '../content/cleanHtml'
import { canSee, type ContentRow } from '../content/content'
import { KIND } from '../content/kinds'
import { completePublication, exhibitionIdOrNull } from '../content/publishing'
import { removeOwnEntry } from '../content/removal'
import { saveWithVersionCheck } from '../content/saves'
import { sentPictures } from '../files/files'
import { refuseTimeChange } from '../orders/refuseTimeChange'
import { isOver } from '../orders/periods'
import { knownEvent, rememberKnown } from '../orders/knownEvents'
import { updateBookings } from '../orders/movedEvents'
import { reverseGeocode, storedPoint } from '../places'
import { timeZoneOf } from '../timeZones'
import { signUpEnd } from './activities'
import { factsOf } from './detail'
import { isOfficial } from './types'

/** Saves an activity with optimistic concurrency control and returns its id. Drafts may be incomplete. */
export const saveActivity = (context: Context, me: number, save: Save, form: ActivityForm): number =>
  saveWithVersionCheck(context, me, save, {
    kind: KIND.activity,
    read: () => ({ columns: columnsOf(context, form) }),
    // `before` is the stored row, or undefined for a new activity.
    write({ columns }, before) {
      const { db, now } = context
      const isPublic = form.statusId === ACTIVITY_STATE.public
      // A save can't turn a public activity back into a draft once it has sign-ups or its author
      // knows that it is public; `takeOffline` is the way to do that. If neither holds, the save
      // may still make it non-public.
      const mustStayPublic = before?.public && (before.authorKnowsIsPublic || before.sold)
      if (mustStayPublic && !isPublic) fail(409, '活动已发布，如需修改请先下架')
      if (before) refuseTimeChange(knownEvent(before), columns, now(), 'time')
      // An existing link stays, even if the organiser can't see the exhibition any more.
      if (columns.link_id !== before?.link_id) refuseHiddenExhibition(context, me, columns.link_id)
      // The type is checked when an activity becomes public or changes its category. An organiser
      // who is no longer verified can therefore still correct an official activity that is public
      // already.
      if (isPublic && !(before?.public && columns.cat_id === before.cat_id))
        refuseOfficialType(context, me, columns.cat_id)
      // These are only used for the insert, so a later save leaves the owner and the creation time
      // alone.
      const initial = { kind: KIND.activity, user_id: me, created_at: now() }
      const id = before?.id ?? db.insert('content', { ...columns, ...initial })
      if (before) update(context, id, { ...columns, data: sentFacts(save, columns.data) })
      // `refusePastDeadline` reads the row back, so it needs the write above. `publish` recognises
      // a first publication by an empty `published_at`, so it has to run before the publication is
      // completed.
      if (isPublic) {
        refusePastDeadline(context, id, before)
        publish(context, me, id, columns)
        completePublication(context, id)
      }
      if (before) updateBookings(context, before)
      return id
    },
  })

/** Partial update: an older app doesn't send all fields. */
function sentFacts(save: Save, data: string): string {
  // `tags` is worked out by the server and not sent by the app, so it is set aside from `pickSent`
  // and follows `tagNames`. If an app omits `tagNames`, both stored values stay; if it sends a new
  // custom name, the "" in `tags` overwrites the old id.
  const { tags, ...facts } = JSON.parse(data)
  const sent = save.pickSent(facts)
  return JSON.stringify('tagNames' in sent ? { ...sent, tags } : sent)
}

function columnsOf(context: Context, form: ActivityForm) {
  const { db } = context
  const { lat, lng } = storedPoint(form.locationLat ?? 0, form.locationLng ?? 0)
  // The place has to be known first, since it decides the zone in which the entered times are
  // read.
  const zone = timeZoneOf(context, { lat, lng })
  const start_at = parseTime(form.startTime, zone)
  const chosenEnd = parseTime(form.endTime, zone)
  const end_at = endOf(start_at, chosenEnd, zone)
  if (form.statusId === ACTIVITY_STATE.public) {
    if (!form.title) fail(400, '请填写活动标题')
    // An end before the start is refused, but a missing or equal one passes, because `endOf`
    // replaces it.
    if (!start_at || (chosenEnd ?? start_at) < start_at) fail(400, '请填写正确的活动时间')
    if (form.feeType && !form.feeAmount) fail(400, '请填写活动费用')
  }

  // The deadline is only brought into a uniform text form here, with the default zone in both
  // directions. It gets the activity's zone when `signUpEnd` reads it.
  return {
    status: form.statusId,
    title: form.title,
    body: cleanHtml(context, form.content),
    imgs: sentPictures(context, form.imgs).join(';'),
    city: lat && lng ? reverseGeocode(context, lat, lng)?.city : null,
    place: form.locationName,
    address: form.location,
    lat,
    lng,
    start_at,
    end_at,
    zone,
    cat_id:
      db.value('SELECT id FROM dics WHERE id = ? AND type = ?', form.categoryId, CHOICE.activity) ?? null,
    link_id: exhibitionIdOrNull(context, form.exhibitionId),
    price: toFen(form.feeAmount),
    data: JSON.stringify({
      tags: tagOf(context, form),
      tagNames: form.tagNames,
      deadline: timeText(parseTime(form.deadline)).slice(0, 16),
      maxPeople: form.maxPeople,
    }),
  }
}

/**
 * An end that isn't after the start counts as none: the activity then lasts until the end of its day. The form shows that as
 * 23:59, and sends it back without the seconds.
 */
function endOf(start: number | null, end: number | null, zone: TimeZone): number | null {
  // A draft may have an end but no start yet; the end is then kept as entered.
  if (start === null) return end
  const lastSecond = dayEnd(start, zone)
  // For a start at 19:30, no end or one at 19:30 gives 23:59:59, and 22:00 stays. An end at
  // 23:59:00 is exactly 59 seconds before the last one and becomes 23:59:59 again; otherwise,
  // opening and saving the form would move the end.
  return (end ?? 0) <= start || end === lastSecond - 59_000 ? lastSecond : end
}

/** The id of a predefined tag of this category; "" for a custom one. */
const tagOf = ({ db }: Context, { categoryId, tagNames }: ActivityForm): string =>
  String(
    db.value(
      'SELECT id FROM dics WHERE type = ? AND parent_id = ? AND name = ?',
      CHOICE.activity,
      categoryId,
      tagNames,
    ) ?? '',
  )

function refuseHiddenExhibition(context: Context, me: number, exhibition: number | null): void {
  // Null passes, so a link can be removed without access to the exhibition.
  if (exhibition && !canSee(context, me, exhibition))
    fail(400, '关联的展会暂不可见，请重新选择', 'exhibition')
}

function refuseOfficialType(context: Context, me: number, typeId: number | null): void {
  if (isOfficial(context, typeId) && !isVerifiedEnterprise(context, me))
    fail(460, '官方活动仅限已认证的企业发布，请重新选择', 'type')
}

/** An activity that was postponed may still have its old deadline, and nobody could sign up. */
function refusePastDeadline({ db, now }: Context, id: number, before?: ContentRow): void {
  // The form isn't enough here: after a partial update, the deadline may be one that was stored
  // earlier.
  const after = db.get<ContentRow>('SELECT * FROM content WHERE id = ?', id)!
  // An expired deadline only matters for a first publication or a start later than the known one.
  // A typo can thus still be corrected after sign-up has closed.
  const hasNewStart = !before?.published_at || (after.start_at ?? 0) > (knownEvent(before).start_at ?? 0)
  const end = signUpEnd({ ...after, ...factsOf(after) }) ?? Infinity
  if (hasNewStart && end <= now() && !isOver(after, now()))
    fail(400, '报名截止时间已过，请重新选择', 'deadline')
}

/**
 * Somebody else's activity gets the same 404 as a missing one.
 */
const ownActivity = ({ db }: Context, me: number, id: number): ContentRow =>
  db.get<ContentRow>(
    `SELECT * FROM content WHERE id = ? AND user_id = ? AND kind = ${KIND.activity} AND deleted_at IS NULL`,
    id,
    me,
  ) ?? fail(404, '活动不存在或已删除')

function update({ db }: Context, id: number, row: object): void {
  // A patch keeps the fields in `data` that this form doesn't have, such as `disclaimer`.
  const columns = Object.keys(row).map((column) =>
    column === 'data' ? "data = json_patch(coalesce(data, '{}'), ?)" : `${column} = ?`,
  )
  // Column names go into the SQL as they are, so the keys of `row` must be fixed in code. Values
  // are bound in the order of the keys, with the id last.
  db.run(`UPDATE content SET ${columns.join()} WHERE id = ?`, ...Object.values(row), id)
}

/** Prepares a publication: creates the group chat for the guests. */
function publish(
  { db, now }: Context,
  me: number,
  id: number,
  { title: name, end_at }: { title: string; end_at: number | null },
): void {
  // SQLite returns IS NULL as 1 or 0, hence the comparison with 1.
  const isFirst = db.value('SELECT published_at IS NULL FROM content WHERE id = ?', id) === 1
  // A past activity can be corrected, but not published for the first time: nobody could sign up.
  if (isFirst && end_at! <= now()) fail(400, '活动时间已过，请重新选择', 'time')
  // There is one chat per activity. Publishing again after a time offline keeps the existing one,
  // even if it was closed.
  if (db.value('SELECT 1 FROM chats WHERE content_id = ?', id)) return

  const chat_id = db.insert('chats', {
    kind: 'group',
    name,
    owner_id: me,
    content_id: id,
    created_at: now(),
  })
  db.insert('members', { chat_id, user_id: me, role: GROUP_ROLE.owner, joined_at: now() })
}

export function takeOffline(context: Context, me: number, id: number): void {
  const activity = ownActivity(context, me, id)
  // Only drafts are refused. An activity that is offline already passes and stays offline.
  if (activity.status === ACTIVITY_STATE.draft) fail(409, '活动未上架')
  // This gets the row as it was read before the status changes.
  rememberKnown(context, activity)
  update(context, id, { status: ACTIVITY_STATE.offline })
}

export const deleteActivity = (context: Context, me: number, id: number): Promise<void> =>
  removeOwnEntry(context, me, id, [KIND.activity])
