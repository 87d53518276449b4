import type { Routes } from '../../context'
import { id } from '../../http/input'
import { requireUser } from '../../http/login'
import { pagesFrom1 } from '../../http/paging'
import { blacklist, block, unblock } from '../../services/accounts/blacklist'

/** "/open/mine/blacklist": blocked users. */
export const blacklistRoutes: Routes = (app, context) => {
  app.get('/open/mine/blacklist', (request) => blacklist(context, requireUser(request), pagesFrom1(request)))
  app.post('/open/mine/blacklist/add', (request) =>
    block(context, requireUser(request), id(request, 'blockedUserId')),
  )
  app.post('/open/mine/blacklist/remove', (request) =>
    unblock(context, requireUser(request), id(request, 'id')),
  )
}
