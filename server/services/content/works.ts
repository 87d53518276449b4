import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { MAX_ROWS, type Page, pageWithMore, type Paging } from '../../http/paging'
import { firstPicture, VISIBLE } from './content'
import { KIND, type Kind } from './kinds'
import { listIds } from './listing'
import { type PostItem, postsOf } from './posts'

/** One image from each of a user's newest posts that the viewer may see. A deleted account has none. */
export function newestPictures({ db }: Context, me: number, userId: number, limit: number): string[] {
  return db
    .all<{ imgs: string }>(
      `SELECT c.imgs FROM content c WHERE c.user_id = :userId AND c.kind IN (${KIND.picturePost}, ${KIND.video})
         AND EXISTS(SELECT 1 FROM users WHERE id = :userId AND deleted_at IS NULL)
         AND c.imgs <> '' AND ${VISIBLE} ORDER BY c.published_at DESC LIMIT :limit`,
      { userId, me, limit },
    )
    .map((post) => mediaUrl(firstPicture(post)))
}

/** Ids of a user's published entries: pinned ones first, then the newest. Owners see all of theirs. */
export function publishedBy(
  context: Context,
  me: number,
  userId: number,
  kinds: readonly Kind[],
  paging: Paging,
): Page<number> {
  const ids = context.db.column(
    `SELECT id FROM content INDEXED BY content_a WHERE user_id = ? AND public = 1
       AND kind IN (SELECT value FROM json_each(?))
     ORDER BY top_at IS NULL, published_at DESC, id DESC LIMIT ${MAX_ROWS}`,
    userId,
    JSON.stringify(kinds),
  )
  const { offset, size } = paging
  return me === userId
    ? pageWithMore(ids.slice(offset, offset + size + 1), paging)
    : listIds(context, me, ids, paging)
}

/** A user's picture posts, videos and questions. Their exhibitions have a list of their own. */
export function worksOf(context: Context, me: number, userId: number, paging: Paging): Page<PostItem> {
  const works = [KIND.question, KIND.picturePost, KIND.video]
  const { list, ...page } = publishedBy(context, me, userId, works, paging)
  return { ...page, list: postsOf(context, list) }
}
