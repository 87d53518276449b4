import type { Routes } from '../context'
import { requireUser } from '../http/login'
import { ownRecord } from '../services/users'

/** "/open/mine": the signed-in user's own area. */
export const mineRoutes: Routes = (app, context) => {
  app.get('/open/mine/userinfo', (request) => ownRecord(context, requireUser(request)))
}
