import type { Routes } from '../../context'
import { id, number } from '../../http/input'
import { requireUser } from '../../http/login'
import { MAX_HEAVY_PAGE_SIZE, pagesFrom0 } from '../../http/paging'
import { wantsFollowedPosts } from '../../services/accounts/ownSettings'
import { countNewOfFollowed, postsOfFollowed } from '../../services/content/homeFeed'
import { hasMark } from '../../services/content/marks'

/** "/open/home/follow": the feed of followed users. */
export const followRoutes: Routes = (app, context) => {
  // The app later asks for posts since `now`. This is the server's time, because the phone's clock may be wrong.
  app.get('/open/home/follow/list', (request) => ({
    ...postsOfFollowed(context, requireUser(request), pagesFrom0(request, 'p', 10, MAX_HEAVY_PAGE_SIZE)),
    now: context.now(),
  }))

  app.get('/open/home/follow/newcount', (request) => ({
    now: context.now(),
    count: wantsFollowedPosts(context, requireUser(request))
      ? countNewOfFollowed(context, requireUser(request), number(request, 'since'))
      : 0,
  }))

  app.get('/open/home/follow/check', (request) => ({
    isFollow: hasMark(context, requireUser(request), 'follow', id(request, 'userid')),
  }))
}
