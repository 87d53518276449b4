import { SEEN_BY } from '#shared/audience'
import type { Context } from '../../context'
import { CONTENT_PAGES } from '../../db/contentLinks'
import { fail } from '../../http/reply'
import type { TimeZone } from '../../time'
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
  /** One of `SEEN_BY`. */
  power: number
  power_ids: string
  /** One of `OPEN_TO`, like the next. */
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
  /** By whose clocks it begins and ends. */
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
}

/**
 * Whether the viewer ":me" (0: nobody) may see the row "c" of `content`. Every read of others' content asks this. It
 * only judges rows: the "+" keeps SQLite from looking for them among all that is public.
 */
export const VISIBLE = `(+c.public = 1 AND (c.user_id = :me OR
  c.user_id NOT IN (SELECT user_id FROM marks WHERE kind = 'block' AND target_id = :me)
  AND CASE c.power
    WHEN ${SEEN_BY.all} THEN 1
    WHEN ${SEEN_BY.friends} THEN (SELECT count(*) FROM marks WHERE kind = 'follow'
      AND (user_id = :me AND target_id = c.user_id OR user_id = c.user_id AND target_id = :me)) = 2
    WHEN ${SEEN_BY.some} THEN :me IN (SELECT value FROM json_each(c.power_ids))
    WHEN ${SEEN_BY.allBut} THEN :me NOT IN (SELECT value FROM json_each(c.power_ids))
    ELSE 0 END))`

/** The same for lists, which also leave out what the viewer dislikes and whom the viewer blocks. */
export const LISTED = `(${VISIBLE}
  AND c.id NOT IN (SELECT target_id FROM marks WHERE user_id = :me AND kind = 'nolike')
  AND c.user_id NOT IN (SELECT target_id FROM marks WHERE user_id = :me AND kind = 'block'))`

export const canSee = ({ db }: Pick<Context, 'db'>, me: number, id: number): boolean =>
  db.value(`SELECT 1 FROM content c WHERE c.id = :id AND ${VISIBLE}`, { id, me }) === 1

/** What the viewer acts on; refused when it is gone or hidden. */
export function visibleContent({ db }: Context, me: number, id: number): ContentRow {
  return (
    db.get<ContentRow>(`SELECT * FROM content c WHERE c.id = :id AND ${VISIBLE}`, { id, me }) ??
    fail(404, '内容不存在或已删除')
  )
}

/** The app's page of a content, for links in notices. */
export const pageOfContent = ({ kind, id }: Pick<ContentRow, 'kind' | 'id'>): string =>
  `${CONTENT_PAGES[kind]}?id=${id}`

/** The page of whatever has this id; the app says there when it is gone. */
export const sharedPage = ({ db }: Context, id: number): string =>
  pageOfContent({ kind: db.value<Kind>('SELECT kind FROM content WHERE id = ?', id) ?? KIND.picturePost, id })

export const firstPicture = ({ imgs }: Pick<ContentRow, 'imgs'>): string => imgs.split(';')[0]
