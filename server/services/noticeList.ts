import { NOTICE, type NoticeType } from '#shared/messages'
import type { Context } from '../context'
import { FILE_KEY, mediaUrl } from '../http/media'
import type { Paging } from '../http/paging'
import { GONE, QUOTABLE } from './content/content'
import { findFile } from './files/files'
import { RESTING_NOTICE } from './notices'

interface NoticeRow {
  id: number
  type: NoticeType
  title: string | null
  actor_id: number | null
  nickname: string | null
  avatar: string | null
  /** The comment that the notice is about, and the one that it answers. */
  told_id: number | null
  comment_id: number | null
  content: string | null
  quote: string | null
  link: string | null
  img: string | null
  created_at: number
}

/** Text after the actor's name, for notices that are stored without a text. */
const DEFAULT_TEXTS: Partial<Record<NoticeType, string>> = {
  [NOTICE.follow]: '关注了你',
  [NOTICE.collect]: '收藏了你的作品',
  [NOTICE.like]: '赞了你的作品',
}

const ALL_TYPES: NoticeType[] = Object.values(NOTICE)

/** Parses a comma-separated list. Unknown types are ignored. */
export const readTypes = (types: string): NoticeType[] =>
  ALL_TYPES.filter((type) => types.split(',').some((text) => text.trim() === String(type)))

export function listNotices(context: Context, userId: number, types: NoticeType[], { size, offset }: Paging) {
  const { db } = context
  // One query per type, since the index only sorts notices of the same type.
  const newest = types.map(
    (type) => `SELECT id FROM (SELECT id FROM notices
      WHERE user_id = :userId AND type = ${type} AND NOT ${RESTING_NOTICE} ORDER BY id DESC LIMIT :end)`,
  )
  if (!newest.length) return []

  return db
    .all<NoticeRow>(
      `SELECT n.*, u.nickname, u.avatar FROM
         (${newest.join(' UNION ALL ')} ORDER BY id DESC LIMIT :size OFFSET :offset) asked
       CROSS JOIN notices n ON n.id = asked.id LEFT JOIN users u ON u.id = n.actor_id ORDER BY n.id DESC`,
      { userId, end: offset + size, size, offset },
    )
    .map((notice) => ({ ...notice, img: existingPicture(context, notice.img) }))
    .map((notice) => noticeItem(isHidden(context, userId, notice) ? { ...notice, ...HIDDEN } : notice))
}

/** The picture, unless the author has taken it out of the post since, and its file is deleted. */
const existingPicture = (context: Context, img: string | null): string | null =>
  img && FILE_KEY.test(img) && !findFile(context, img) ? null : img

const HIDDEN = { content: GONE, quote: null, img: null }

/** Whether a notice quotes a comment of a suspended user, or another user's post that `me` may no longer see. */
function isHidden({ db }: Context, me: number, { type, link, told_id, comment_id }: NoticeRow): boolean {
  if (db.value('SELECT 1 FROM comments WHERE id IN(?, ?) AND hidden = 1', told_id, comment_id)) return true
  const id = Number(/\?id=(\d+)$/.exec(link ?? '')?.[1])
  if (!id || (type !== NOTICE.comment && type !== NOTICE.at)) return false
  return !db.value(`SELECT 1 FROM content c WHERE c.id = :id AND ${QUOTABLE}`, { id, me })
}

/** The actor's fields have two sets of names, because the app's lists read different ones. */
function noticeItem(notice: NoticeRow) {
  const actor = notice.actor_id ?? 0
  const name = notice.nickname ?? ''
  const avatar = mediaUrl(notice.avatar)
  return {
    messageid: notice.id,
    type: notice.type,
    title: notice.title ?? '',
    content: notice.content || name + (DEFAULT_TEXTS[notice.type] ?? ''),
    addtime: notice.created_at,
    link: notice.link && notice.told_id ? `${notice.link}&comment=${notice.told_id}` : (notice.link ?? ''),
    img: mediaUrl(notice.img),
    userx: actor,
    userxname: name,
    userimgs: avatar,
    userid: actor,
    nickname: name,
    imgurl: avatar,
    reviewid: notice.comment_id ?? 0,
    reviewinfo: notice.quote ?? '',
  }
}

/** Marks notices as read: all of them, or those with these types or ids. */
export function markNoticesRead(
  context: Context,
  userId: number,
  filter: { types?: NoticeType[]; ids?: number[] },
) {
  const { db, now, pushFrame } = context
  const read = db.run(
    `UPDATE notices SET read_at = :now WHERE user_id = :userId AND read_at IS NULL AND NOT ${RESTING_NOTICE}
       AND type IN (SELECT value FROM json_each(:types)) AND (:ids IS NULL OR id IN (SELECT value FROM json_each(:ids)))`,
    {
      now: now(),
      userId,
      types: JSON.stringify(filter.types ?? ALL_TYPES),
      ids: filter.ids ? JSON.stringify(filter.ids) : null,
    },
  )
  if (read) pushFrame(userId, { type: 'unread' })
}

/** Deletes notices. Idempotent: ids that are already gone are ignored. */
export function deleteNotices({ db, pushFrame }: Context, userId: number, ids: number[]): void {
  const deleted = db.run(
    'DELETE FROM notices WHERE id IN (SELECT value FROM json_each(?)) AND user_id = ?',
    JSON.stringify(ids),
    userId,
  )
  if (deleted) pushFrame(userId, { type: 'unread' })
}

export function deleteNoticesOfTypes({ db, pushFrame }: Context, userId: number, types: NoticeType[]): void {
  const deleted = db.run(
    'DELETE FROM notices WHERE user_id = ? AND type IN (SELECT value FROM json_each(?))',
    userId,
    JSON.stringify(types),
  )
  if (deleted) pushFrame(userId, { type: 'unread' })
}
