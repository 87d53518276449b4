import type { Routes } from '../../context'
import { id } from '../../http/input'
import { requireUser } from '../../http/login'
import { pagesFrom1 } from '../../http/paging'
import { perMinute } from '../../http/rateLimits'
import { blacklist, block, unblock } from '../../services/accounts/blacklist'

/** "/open/mine/blacklist": blocked users. Each change also updates the tickets of the other user, who may have thousands. */
export const blacklistRoutes: Routes = (app, context) => {
  app.get('/open/mine/blacklist', (request) => blacklist(context, requireUser(request), pagesFrom1(request)))
  app.post('/open/mine/blacklist/add', perMinute(10), (request) =>
    block(context, requireUser(request), id(request, 'blockedUserId')),
  )
  app.post('/open/mine/blacklist/remove', perMinute(10), (request) =>
    unblock(context, requireUser(request), id(request, 'id')),
  )
}
