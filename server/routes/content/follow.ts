import type { Routes } from '../../context'
import { id, number } from '../../http/input'
import { requireUser } from '../../http/login'
import { MAX_HEAVY_PAGE_SIZE, pagesFrom0 } from '../../http/paging'
import { hearsOfFollowed } from '../../services/accounts/ownSettings'
import { countNewOfFollowed, listOfFollowed } from '../../services/content/homeFeed'
import { hasMark } from '../../services/content/marks'

/** "/open/home/follow": the feed of those whom the user follows. */
export const followRoutes: Routes = (app, context) => {
  // With the server's time, so that the app knows what is new on a phone whose clock is wrong.
  app.get('/open/home/follow/list', (request) => ({
    ...listOfFollowed(context, requireUser(request), pagesFrom0(request, 'p', 10, MAX_HEAVY_PAGE_SIZE)),
    now: context.now(),
  }))

  app.get('/open/home/follow/newcount', (request) => ({
    now: context.now(),
    count: hearsOfFollowed(context, requireUser(request))
      ? countNewOfFollowed(context, requireUser(request), number(request, 'since'))
      : 0,
  }))

  app.get('/open/home/follow/check', (request) => ({
    isFollow: hasMark(context, requireUser(request), 'follow', id(request, 'userid')),
  }))
}
