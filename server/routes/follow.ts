/*
 * Tells a signed-in user how much the people they follow have published since a given time, and
 * whether they follow a certain person. Both answers rest on "follow" marks, in which user_id is
 * the follower and target_id the one followed.
 */
import type { Routes } from '../context'
import { id, number } from '../http/input'
import { requireUser } from '../http/login'
import { LISTED } from '../services/content/content'
import { hasMark } from '../services/content/marks'

/** "/open/home/follow": the feed of those whom the user follows. */
export const followRoutes: Routes = (app, context) => {
  const { db, now } = context

  app.get('/open/home/follow/newcount', (request) => {
    const me = requireUser(request)
    // The comparison is strict: content published exactly at :since isn't counted.
    const count = db.value(
      `SELECT count(*) FROM content c JOIN marks f ON f.kind = 'follow' AND f.user_id = :me AND f.target_id = c.user_id
       WHERE c.kind IN(1, 2, 31, 35) AND c.published_at > :since AND ${LISTED}`,
      { me, since: number(request, 'since') },
    )
    return { now: now(), count }
  })

  app.get('/open/home/follow/check', (request) => ({
    isFollow: hasMark(context, requireUser(request), 'follow', id(request, 'userid')),
  }))
}
