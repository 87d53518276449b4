/*
 * Builds the full view of one activity for one viewer and decides who may open it.
 * `activityDetail` first gets the row from `readableActivity`, which fails if the viewer has no
 * access, and gathers the rest with further queries. Several fields depend on whether the viewer
 * is the organiser: a custom tag, a hidden exhibition, a closed group chat and the version.
 */
import type { Point } from '#shared/distance'
import { toYuan } from '#shared/money'
import { REFUND_HOURS } from '#shared/refunds'
import { ACTIVITY_STATE } from '#shared/states'
import type { Context } from '../../context'
import { resolveHtmlMedia, mediaUrl, mediaUrls } from '../../http/media'
import { fail } from '../../http/reply'
import { parseTime, timeText } from '../../time'
import { DELETED_NAME, findUser, visibleField } from '../accounts/users'
import { canSee, type ContentRow, firstPicture, isSuspended, VISIBLE } from '../content/content'
import { KIND } from '../content/kinds'
import { hasMark } from '../content/marks'
import { distanceTo, tagsOf } from './activities'
import { hasJoined, participantAvatars } from './participants'

/** Optional fields of an activity, stored as JSON in `data`. */
export interface ActivityFacts {
  /**
   * If this is set while `tags` is empty, it is a custom tag.
   */
  tagNames?: string
  tags?: string
  deadline?: string
  /**
   * `activityDetail` turns a missing or non-numeric value into 0, which means no limit.
   */
  maxPeople?: number | string
  cancelPolicy?: string
  disclaimer?: string
  ishot?: number
}

/** The rules of `refundTicket`, for activities without terms of their own. */
const RETURN_RULES = [
  `1. 活动开始前 ${REFUND_HOURS} 小时以上，可在票夹中申请退票，全额退款；`,
  `2. 活动开始前 ${REFUND_HOURS} 小时内不支持退票；`,
  '3. 活动改期、更换地点、停止报名或取消的，结束前未验票均可退票；',
  '4. 票券仅限报名人本人使用，不可转让。',
].join('\n')

/**
 * The result is typed but not checked, so callers have to allow for missing fields and for numbers
 * stored as text. Invalid JSON throws.
 */
export const factsOf = ({ data }: Pick<ContentRow, 'data'>): ActivityFacts => JSON.parse(data)

export function activityDetail(context: Context, me: number, id: number, from?: Point) {
  // This must stay first: the queries below don't check again whether the viewer may see the
  // activity.
  const row = readableActivity(context, me, id)
  const { db } = context
  const facts = factsOf(row)
  // Organisers get their custom tag back in `tags` and `tagNames`. Others see the category in its
  // place, and an empty `tagNames`.
  const isOwn = row.user_id === me
  const categoryName = db.value<string>('SELECT name FROM dics WHERE id = ?', row.cat_id ?? 0) ?? ''
  return {
    id,
    state: 0,
    statusId: row.status,
    title: row.title,
    startTime: timeText(row.start_at, row.zone).slice(0, 16),
    endTime: timeText(row.end_at, row.zone).slice(0, 16),
    startAt: row.start_at,
    endAt: row.end_at,
    imgs: mediaUrls(row.imgs),
    coverImage: mediaUrl(firstPicture(row)),
    tags: isOwn && facts.tagNames ? [facts.tagNames] : tagsOf(facts, categoryName),
    categoryId: row.cat_id,
    categoryName,
    tagNames: isOwn || facts.tags ? (facts.tagNames ?? '') : '',
    author: organiser(context, row.user_id),
    locationName: row.place ?? '',
    location: row.address ?? '',
    locationLat: row.lat,
    locationLng: row.lng,
    distance: distanceTo(row, from),
    joinedCount: row.sold,
    maxPeople: Number(facts.maxPeople) || 0,
    joinedAvatars: participantAvatars(context, me, row, 'joined'),
    wishCount: row.collects,
    wishAvatars: participantAvatars(context, me, row, 'wish'),
    content: resolveHtmlMedia(row.body),
    ...exhibitionOf(context, me, row),
    feeType: Number(Boolean(row.price)),
    feeAmount: toYuan(row.price ?? 0),
    deadline: facts.deadline ?? '',
    deadlineAt: parseTime(facts.deadline ?? '', row.zone),
    iWished: hasMark(context, me, 'collect', id),
    isJoined: hasJoined(context, me, id),
    // The organiser can begin a group anew that was closed.
    chatGroupId:
      db.value('SELECT id FROM chats WHERE content_id = ? AND (closed_at IS NULL OR ?)', id, Number(isOwn)) ??
      null,
    isFollow: hasMark(context, me, 'follow', row.user_id),
    cancelPolicy: facts.cancelPolicy || RETURN_RULES,
    disclaimer: facts.disclaimer ?? '',
    ishot: Number(facts.ishot) || 0,
    ...(isOwn && { version: row.client_id ?? undefined }),
  }
}

/** Finds an activity that the user may see, or fails with the reason. */
export function readableActivity(context: Context, me: number, id: number): ContentRow {
  // An id of another kind of content is answered like a deleted activity, with 404.
  const row = context.db.get<ContentRow>(
    `SELECT * FROM content WHERE id = ? AND kind = ${KIND.activity} AND deleted_at IS NULL`,
    id,
  )
  if (!row) return fail(404, '活动不存在或已删除')
  // Returning here, before the checks below, lets organisers open their own drafts and activities
  // that are offline or suspended.
  if (row.user_id === me) return row
  // The order of the checks decides which reason is told: an offline activity is reported as such,
  // even if it also isn't public. `fail` doesn't return, so the later lines only run if the
  // earlier checks passed.
  if (row.status === ACTIVITY_STATE.offline || isSuspended(context, id)) fail(460, '活动已下架')
  if (!row.public) fail(460, '活动尚未公开')
  return canSee(context, me, id) ? row : fail(460, '无权查看该活动')
}

/** If the linked exhibition is hidden, only the organiser gets its id, since their form sends it back. */
function exhibitionOf({ db }: Context, me: number, { link_id, user_id }: ContentRow) {
  // Without a link, the comparison with NULL matches nothing and `linked` is empty, as it is for a
  // deleted exhibition. Then even the organiser gets a null id.
  const linked = db.get<{ title: string; visible: number }>(
    `SELECT c.title, ${VISIBLE} AS visible FROM content c WHERE c.id = :link_id AND c.deleted_at IS NULL`,
    { link_id, me },
  )
  if (linked?.visible) return { exhibitionId: link_id, exhibitionName: linked.title }
  return { exhibitionId: linked && user_id === me ? link_id : null, exhibitionName: '' }
}

/**
 * If the user can't be found, the name falls back to `DELETED_NAME`, so clients get a record of
 * the same shape.
 */
function organiser({ db }: Context, userId: number) {
  const user = findUser(db, userId)
  return {
    userId,
    avatar: mediaUrl(user?.avatar),
    nickname: user?.nickname ?? DELETED_NAME,
    industry: visibleField(user, 'industry'),
    city: visibleField(user, 'city'),
  }
}
