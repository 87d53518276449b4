import { VISIBILITY } from '#shared/audience'
import type { Context } from '../../context'
import { CONTENT_PAGES } from '../../db/contentLinks'
import { fail } from '../../http/reply'
import type { TimeZone } from '../../time'
import { isSuspendedUser } from '../accounts/anonymity'
import { KIND, type Kind } from './kinds'

export interface ContentRow {
  id: number
  kind: Kind
  user_id: number
  status: number
  remark: string | null
  title: string
  body: string
  imgs: string
  /** One of `VISIBILITY`. */
  power: number
  power_ids: string
  /** `who_comment` and `who_share`: one of `INTERACTION_RIGHT`. */
  who_comment: number
  who_share: number
  download: number
  city: string | null
  place: string | null
  address: string | null
  lat: number | null
  lng: number | null
  start_at: number | null
  end_at: number | null
  /** Time zone of `start_at` and `end_at`. */
  zone: TimeZone
  cat_id: number | null
  region_id: number | null
  link_id: number | null
  price: number | null
  data: string
  client_id: string | null
  top_at: number | null
  created_at: number
  published_at: number | null
  deleted_at: number | null
  public: number
  likes: number
  collects: number
  visits: number
  views: number
  shares: number
  comments: number
  answers: number
  reviews: number
  stars: number
  sold: number
  /** The dates and place that guests know, as JSON, while the event or tour is offline: `orders/knownEvents.ts`. */
  told: string | null
}

/** SQL condition: the author of the row "c" of `content` is suspended. It is hidden until they are restored. */
export const SUSPENDED = isSuspendedUser('c.user_id')

/** SQL condition: whether ":me" (0 for a guest) belongs to the audience of the row "c" of `content`, public or not. */
const IN_AUDIENCE = `(NOT ${SUSPENDED} AND (c.user_id = :me OR
  c.user_id NOT IN (SELECT user_id FROM blocks WHERE target_id = :me)
  AND CASE c.power
    WHEN ${VISIBILITY.all} THEN 1
    WHEN ${VISIBILITY.friends} THEN (SELECT count(*) FROM marks WHERE kind = 'follow'
      AND (user_id = :me AND target_id = c.user_id OR user_id = c.user_id AND target_id = :me)) = 2
    WHEN ${VISIBILITY.some} THEN :me IN (SELECT value FROM json_each(c.power_ids))
    WHEN ${VISIBILITY.allBut} THEN :me NOT IN (SELECT value FROM json_each(c.power_ids))
    ELSE 0 END))`

/**
 * Access control as an SQL condition: whether the row "c" of `content` is public and ":me" may see it. Use it in queries
 * for other users' content. The "+" keeps SQLite from using an index on `public`.
 */
export const VISIBLE = `(+c.public = 1 AND ${IN_AUDIENCE})`

/** `VISIBLE` without blocked users: for searches, and for lists of what users have kept. */
export const FINDABLE = `(${VISIBLE}
  AND c.user_id NOT IN (SELECT target_id FROM marks WHERE user_id = :me AND kind = 'block'))`

/** `FINDABLE` for all other lists: also leaves out disliked content. */
export const LISTED = `(${FINDABLE}
  AND c.id NOT IN (SELECT target_id FROM marks WHERE user_id = :me AND kind = 'nolike'))`

/**
 * For content that is quoted elsewhere, such as in a notice: whether ":me" may still see the row "c" or is its author.
 * Otherwise the quote becomes `GONE`.
 */
export const QUOTABLE = `(c.user_id = :me OR ${VISIBLE})`
/** `QUOTABLE` for cards in chats, which keep their title and picture while the content is offline. */
export const SHOWN_ON_CARDS = `(c.user_id = :me
  OR c.deleted_at IS NULL AND c.published_at IS NOT NULL AND ${IN_AUDIENCE})`
export const GONE = '内容不存在或已删除'

export const canSee = ({ db }: Pick<Context, 'db'>, me: number, id: number): boolean =>
  db.value(`SELECT 1 FROM content c WHERE c.id = :id AND ${VISIBLE}`, { id, me }) === 1

/** Whether public content is hidden because its author is suspended. It then counts as offline. */
export const isSuspended = ({ db }: Pick<Context, 'db'>, id: number): boolean =>
  db.value(`SELECT 1 FROM content c WHERE c.id = ? AND ${SUSPENDED}`, id) === 1

/** Public content, or a 404 if the viewer may not see it. */
export function visibleContent({ db }: Context, me: number, id: number): ContentRow {
  return (
    db.get<ContentRow>(`SELECT * FROM content c WHERE c.id = :id AND ${VISIBLE}`, { id, me }) ??
    fail(404, GONE)
  )
}

export const linkToContent = ({ kind, id }: Pick<ContentRow, 'kind' | 'id'>): string =>
  `${CONTENT_PAGES[kind]}?id=${id}`

/** If the content doesn't exist, the linked page says so. */
export const linkToContentId = ({ db }: Context, id: number): string =>
  linkToContent({ kind: db.value<Kind>('SELECT kind FROM content WHERE id = ?', id) ?? KIND.picturePost, id })

export const firstPicture = ({ imgs }: Pick<ContentRow, 'imgs'>): string => imgs.split(';')[0]
