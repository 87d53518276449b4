import * as navigation from '@/platform/navigation'
import { auth } from '@/utils/auth'
import { needsLogin } from '@/utils/login/admission'
import { requireLogin } from '@/utils/login/loginGuard'
import { msSince } from '@/utils/msSince'

const DOUBLE_TAP_MS = 500

let lastPath = ''
let lastAt = 0

/** Installs the navigation guard: a double tap opens one page, and personal pages prompt for a login. */
function initRouteGuard(): void {
  // After a failure, the same path may be opened at once in another way.
  navigation.intercept(['push', 'redirect', 'relaunch'], allow, forgetLastPath)
}

/** Suspends the double-tap guard for a navigation without a tap, such as a deep link. */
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

/** Returns whether the user is logged in, and otherwise opens the login page. */
function checkAuth(): boolean {
  if (auth.isLoggedIn()) return true

  void auth.redirectToLogin()
  return false
}

export const routeGuard = { initRouteGuard, forgetLastPath, checkAuth }
