import * as navigation from '@/platform/navigation'
import { auth } from '@/utils/auth'
import { needsLogin } from '@/utils/login/admission'
import { requireLogin } from '@/utils/login/loginGuard'
import { msSince } from '@/utils/msSince'

const DOUBLE_TAP_MS = 500

let lastPath = ''
let lastAt = 0

/** From now on, double taps open one page and personal pages ask for a login instead of opening. */
function initRouteGuard(): void {
  // After a failure the same path may be tried in another way at once.
  navigation.intercept(['push', 'redirect', 'relaunch'], allow, forgetLastPath)
}

/** For a navigation that is no tap, such as a link: it may follow another one to the same path at once. */
const forgetLastPath = (): void => void (lastPath = '')

function allow(url: string): boolean {
  const path = url.split('?')[0]
  if (path && path === lastPath && msSince(lastAt) < DOUBLE_TAP_MS) return false

  lastPath = path
  lastAt = Date.now()
  if (!needsLogin(path)) return true

  requireLogin(url)
  return false
}

/** True when somebody is logged in; else the login page opens. */
function checkAuth(): boolean {
  if (auth.isLoggedIn()) return true

  void auth.redirectToLogin()
  return false
}

export const routeGuard = { initRouteGuard, forgetLastPath, checkAuth }
