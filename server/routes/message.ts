/*
 * Returns the unread notices of the signed-in user, as unreadNotices gives them.
 */
import type { Routes } from '../context'
import { requireUser } from '../http/login'
import { unreadNotices } from '../services/notices'

/** "/open/message": notices. */
export const messageRoutes: Routes = (app, context) => {
  app.get('/open/message/unread', (request) => unreadNotices(context, requireUser(request)))
}
