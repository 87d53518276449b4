import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { firstPicture, VISIBLE } from './content'
import { KIND } from './kinds'

/** The first pictures of a user's newest posts, as far as the viewer may see them. */
export function newestPictures({ db }: Context, userId: number, me: number, limit: number): string[] {
  return db
    .all<{ imgs: string }>(
      `SELECT c.imgs FROM content c WHERE c.user_id = :userId AND c.kind IN (${KIND.picturePost}, ${KIND.video})
         AND c.imgs <> '' AND ${VISIBLE} ORDER BY c.published_at DESC LIMIT :limit`,
      { userId, me, limit },
    )
    .map((post) => mediaUrl(firstPicture(post)))
}
