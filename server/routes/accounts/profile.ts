/*
 * Connects reading and changing the signed-in user's own profile and settings to the account
 * services, always for the user of the session and never for an id from the request.
 */
import type { Routes } from '../../context'
import { fields } from '../../http/input'
import { requireUser } from '../../http/login'
import { changeSettings, ownSettings } from '../../services/accounts/ownSettings'
import { changeProfile } from '../../services/accounts/profileChanges'
import { ownProfile } from '../../services/accounts/profiles'
import { ownRecord } from '../../services/accounts/users'

/** The signed-in user's own profile and settings. */
export const profileRoutes: Routes = (app, context) => {
  app.get('/open/mine/userinfo', (request) => ownRecord(context, requireUser(request)))
  app.get('/open/mine/profile', (request) => ownProfile(context, requireUser(request)))

  // All sent fields are passed on together, because a missing field keeps its value while an empty
  // one clears it.
  app.post('/open/mine/profile/update', (request) =>
    changeProfile(context, requireUser(request), fields(request)),
  )

  app.get('/open/mine/settings', (request) => ownSettings(context, requireUser(request)))
  app.post('/open/mine/settings/update', (request) =>
    changeSettings(context, requireUser(request), fields(request)),
  )
}
