/*
 * Saves, publishes, withdraws and deletes the exhibitions of their organiser. A form passes
 * through `saveExhibition`: its `read` step derives columns from the facts and checks them if the
 * exhibition is to be public, and its `write` step settles the status and stores the row.
 * `putExhibitionOnline` applies the same check to a stored row, so both ways to publication demand
 * the same fields. Bookings are updated after a change, from the row as it was before.
 */
import { type ExhibitionNumbers, requiredRules, numberRules } from '#shared/exhibitionForm'
import { firstError } from '#shared/fieldErrors'
import { POST_STATE } from '#shared/states'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import type { Save } from '../../http/saves'
import { parseTime } from '../../time'
import { CHOICE } from '../choices'
import type { ContentRow } from '../content/content'
import { KIND } from '../content/kinds'
import { completePublication, type PostColumns, writePost } from '../content/publishing'
import { removeOwnEntry } from '../content/removal'
import { saveWithVersionCheck } from '../content/saves'
import { refuseTimeChange } from '../orders/refuseTimeChange'
import { knownEvent, rememberKnown } from '../orders/knownEvents'
import { updateBookings } from '../orders/movedEvents'
import { timeZoneOf } from '../timeZones'
import { factsOf } from './detail'

/** The facts in an exhibition's form, with their maximum lengths. */
export const FACT_LIMITS = {
  showtime: 30,
  addr: 200,
  addrName: 100,
  period: 20,
  jijie: 20,
  zhubancompany: 40,
  area1: 20,
  area2: 20,
  cityid: 20,
  typecode1: 20,
  typecode2: 20,
  typename1: 50,
  listener: 20,
  partner: 20,
  showarea: 20,
  goodprice: 20,
  goodareamin: 20,
  goodarea: 20,
  badprice: 20,
  badareamin: 20,
  badarea: 20,
}

type Facts = Record<keyof typeof FACT_LIMITS, string>

/**
 * Gives a complete record in which each fact is "", which the code below treats as not filled in.
 */
export const emptyFacts = (): Facts =>
  Object.fromEntries(Object.keys(FACT_LIMITS).map((name) => [name, ''])) as Facts

interface ExhibitionForm {
  columns: PostColumns
  title2: string
  syncbaizhou: number
  facts: Facts
}

interface SaveOptions {
  isPublished: boolean
  /** The form shows the exhibition as taken offline. */
  wasOffline: boolean
  /**
   * Called inside the `read` step of the save, not when the options are built.
   */
  read: () => ExhibitionForm
}

/** Saves an exhibition from its form, and returns its id. A public one must be taken offline first. */
export const saveExhibition = (
  context: Context,
  me: number,
  save: Save,
  { isPublished, wasOffline, read }: SaveOptions,
): number =>
  saveWithVersionCheck(context, me, save, {
    kind: KIND.exhibition,
    read() {
      const form = read()
      // The derived columns come last and so override those of the form.
      const columns = { ...form.columns, ...columnsOf(context, form.facts, form.columns) }
      // Only publication needs a complete form; a draft may be saved with gaps.
      if (isPublished) requireComplete(columns, form)
      return { ...form, columns }
    },
    write({ columns, facts, title2, syncbaizhou }, before) {
      if (before?.authorKnowsIsPublic) fail(409, '已上架的展会不可编辑，请先下架')
      // Compares the new dates with the event that `knownEvent` gives for the stored row, so it
      // has to run before the write.
      if (before) refuseTimeChange(knownEvent(before), columns, context.now(), 'showtime')

      // The venue's name is left out of the JSON because `columnsOf` stores it in the `place`
      // column.
      const { addrName: _place, ...shows } = facts
      // If the author doesn't know that the exhibition is public, it returns to the status that the form
      // shows.
      const previousStatus = wasOffline ? POST_STATE.offline : POST_STATE.draft
      // A new exhibition starts as a draft, and one that isn't public keeps its status. With
      // `isPublished` set, the next line overrides either.
      const keptStatus = before?.public ? previousStatus : (before?.status ?? POST_STATE.draft)
      const status = isPublished ? POST_STATE.public : keptStatus
      // Stored facts that the form doesn't have, such as `feemenpiao`, survive. Those it does have
      // win, even when empty, so clearing a field clears the stored value.
      const data = { title2, syncbaizhou, shows: { ...(before && factsOf(before)), ...shows } }
      const id = writePost(context, me, { kind: KIND.exhibition, status, columns, data }, before)
      // Gets the earlier row, although the new one is already written.
      if (before) updateBookings(context, before)
      return id
    },
  })

/** Columns for lists and filters. The most exact region is stored. */
function columnsOf({ db }: Context, facts: Facts, point: Partial<PostColumns>): Partial<PostColumns> {
  // The type is part of the condition, so the id of a category is not accepted as a region or the
  // other way round. Blank ids become 0.
  const choice = (type: number, id: string) =>
    db.get<{ id: number; name: string }>(
      'SELECT id, name FROM dics WHERE id = ? AND type = ?',
      Number(id) || 0,
      type,
    )
  const city = choice(CHOICE.region, facts.cityid)
  // Falls back from the city to `area2` and then `area1`. The `city` column is filled from
  // `cityid` alone and stays null if only a wider region was chosen.
  const region = city ?? choice(CHOICE.region, facts.area2) ?? choice(CHOICE.region, facts.area1)
  // "2026-03-05 至 2026-03-08" gives "2026-03-05" and "2026-03-08"; anything after the tenth
  // character of a part is cut. Without the separator, `end` is "".
  const [start = '', end = ''] = facts.showtime.split('至').map((day) => day.trim().slice(0, 10))
  // Must be known before the dates are parsed, since the same day starts at different moments in
  // different zones.
  const zone = timeZoneOf({ db }, { ...point, region_id: region?.id })
  // The end is the last second of the closing day, so an exhibition counts as not over throughout
  // that day, and one that opens and closes on the same day has its end after its start.
  return {
    city: city?.name ?? null,
    place: facts.addrName || null,
    address: facts.addr || null,
    start_at: parseTime(start, zone),
    end_at: parseTime(`${end} 23:59:59`, zone),
    zone,
    cat_id: choice(CHOICE.category, facts.typecode1)?.id ?? null,
    region_id: region?.id ?? null,
    link_id: null,
  }
}

/**
 * Accepts the columns of a form as well as a stored row. Missing dates, or an end before the
 * start, count as a missing `showtime`. Only the first error is reported, together with its field,
 * and required fields come before numbers.
 */
function requireComplete(
  { imgs, title, body, start_at, end_at, address, region_id, cat_id }: PostColumns,
  { title2, facts }: { title2: string; facts: Partial<ExhibitionNumbers> },
): void {
  const error = firstError([
    ...requiredRules({
      images: imgs,
      title,
      title2,
      content: body,
      showtime: start_at && end_at && end_at >= start_at,
      addr: address,
      area1: region_id,
      typecode1: cat_id,
    }),
    ...numberRules(facts),
  ])
  if (error) fail(400, error.text, error.field)
}

/**
 * An exhibition that doesn't exist, was deleted or belongs to somebody else gives the same 404.
 */
const ownExhibition = ({ db }: Context, me: number, id: number): ContentRow =>
  db.get<ContentRow>(
    'SELECT * FROM content WHERE id = ? AND user_id = ? AND kind = ? AND deleted_at IS NULL',
    id,
    me,
    KIND.exhibition,
  ) ?? fail(404, '展会不存在或已删除')

/** Publishes an exhibition as it is stored, if it is complete. */
export function putExhibitionOnline(context: Context, me: number, id: number): void {
  const stored = ownExhibition(context, me, id)
  if (stored.public) fail(409, '展会已上架')
  // The second title has no column of its own and is read from the JSON.
  const { title2 = '' } = JSON.parse(stored.data) as { title2?: string }
  requireComplete(stored, { title2, facts: factsOf(stored) })
  // The status, the completion of the publication and the bookings change together; if one step
  // throws, none of them remains.
  context.db.transaction(() => {
    context.db.run('UPDATE content SET status = ? WHERE id = ?', POST_STATE.public, id)
    completePublication(context, id)
    updateBookings(context, stored)
  })
}

/** Takes an exhibition offline, so that it can be edited. */
export function takeExhibitionOffline(context: Context, me: number, id: number): void {
  const exhibition = ownExhibition(context, me, id)
  // Only a draft is refused, so a repeated call on an exhibition that is already offline goes
  // through.
  if (exhibition.status === POST_STATE.draft) fail(409, '展会未上架')
  // Receives the row as read before the status changes. Later saves compare their dates with what
  // `knownEvent` returns.
  rememberKnown(context, exhibition)
  context.db.run('UPDATE content SET status = ? WHERE id = ?', POST_STATE.offline, id)
}

export const deleteExhibition = (context: Context, me: number, id: number): Promise<void> =>
  removeOwnEntry(context, me, id, [KIND.exhibition])
