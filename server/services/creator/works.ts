/*
 * Lists, pins and deletes an author's own works, and ranks posts by likes. The lists work in two
 * steps: a query picks ids, which are then paged and turned into items, with figures from the
 * daily statistics for the author's own list. Pinning sets top_at, by which publishedBy puts
 * pinned works first.
 */
import type { Context } from '../../context'
import type { Page, Paging } from '../../http/paging'
import { fail } from '../../http/reply'
import { SUSPENDED } from '../content/content'
import { KIND, type Kind, POSTS } from '../content/kinds'
import { listPosts } from '../content/listing'
import { type PostItem, postsOf } from '../content/posts'
import { removeOwnEntry } from '../content/removal'
import { publishedBy } from '../content/works'
import { worksStats } from './stats'

/** Only this many of the newest posts are ranked by likes. */
const MAX_RANKED_POSTS = 2000

/** Maximum number of pinned works of one kind. */
const MAX_PINNED = 3

const KINDS_BY_TYPE = new Map<string, readonly Kind[]>([
  ['tuwen', [KIND.picturePost]],
  ['video', [KIND.video]],
  ['wenda', [KIND.question]],
])
const ALL_KINDS = [...KINDS_BY_TYPE.values()].flat()

export function mostLikedPosts(context: Context, me: number, paging: Paging): Page<PostItem> {
  // The limit applies before the ranking, so a post older than the newest 2000 stays out however
  // many likes it has. Suspended posts are excluded inside, so they don't use up the limit.
  const ids = context.db.column(
    `SELECT id FROM (SELECT id, likes FROM content c WHERE public = 1 AND kind IN(${POSTS}) AND NOT ${SUSPENDED}
       ORDER BY published_at DESC LIMIT ${MAX_RANKED_POSTS}) ORDER BY likes DESC, id DESC`,
  )
  return listPosts(context, me, ids, paging)
}

/** The user's works with their statistics. `type`: "tuwen", "video" or "wenda"; else all. */
export function ownWorks(context: Context, me: number, type: string, days: number, paging: Paging) {
  const { list, hasMore } = publishedBy(context, me, me, KINDS_BY_TYPE.get(type) ?? ALL_KINDS, paging)
  const figures = worksStats(context, list, days)
  return {
    works: postsOf(context, list).map((post) => ({ ...post, stats: figures.get(post.lordid)! })),
    hasMore,
  }
}

export function pinWork(context: Context, me: number, id: number, isPinned: boolean): void {
  const { db, now } = context
  const { kind, top_at } = ownWork(context, me, id)
  // Nothing is written if the work is already in the wanted state. Without this, pinning one of
  // three pinned works again would fail with 409.
  if (isPinned === (top_at !== null)) return

  const pinned =
    'SELECT count(*) FROM content WHERE user_id = ? AND public = 1 AND kind = ? AND top_at IS NOT NULL'
  if (isPinned && db.value(pinned, me, kind)! >= MAX_PINNED) fail(409, '最多置顶3个作品，请先取消置顶')
  db.run('UPDATE content SET top_at = ? WHERE id = ?', isPinned ? now() : null, id)
}

export const deleteWork = (context: Context, me: number, id: number): Promise<void> =>
  removeOwnEntry(context, me, id, ALL_KINDS)

/**
 * A missing work, another user's, one that isn't public and another kind of entry all give the
 * same 404.
 */
const ownWork = ({ db }: Context, me: number, id: number): { kind: Kind; top_at: number | null } =>
  db.get(
    `SELECT kind, top_at FROM content WHERE id = ? AND user_id = ? AND public = 1 AND kind IN(${ALL_KINDS})`,
    id,
    me,
  ) ?? fail(404, '作品不存在或已删除')
