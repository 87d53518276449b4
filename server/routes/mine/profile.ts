import type { Routes } from '../../context'
import { requireUser } from '../../http/login'
import { ownProfile } from '../../services/accounts/profiles'
import { ownRecord } from '../../services/accounts/users'

/** The signed-in user's own record and profile. */
export const profileRoutes: Routes = (app, context) => {
  app.get('/open/mine/userinfo', (request) => ownRecord(context, requireUser(request)))
  app.get('/open/mine/profile', (request) => ownProfile(context, requireUser(request)))
}
