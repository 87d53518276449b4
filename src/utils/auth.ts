import * as events from '@/platform/events'
import * as navigation from '@/platform/navigation'
import * as runtime from '@/platform/runtime'
import { clientConfig } from './clientConfig'
import { logger } from './logger'
import { isAuthRequired, normalizeRedirectPath } from './login/loginPaths'
import { privacy } from './privacy'
import { type ApiError, http, setLoginHandlers } from './request'
import * as session from './login/session'
import type { LoggedInUser } from './login/session'
import { hasUnsavedInput } from './login/unsavedInput'
import { clearUserData, removeUserFiles } from './login/userData'
import { imgCache } from './media/imgCache'

export { type LoggedInUser } from './login/session'

const LOGIN_FOLDER = 'pages/login/'
const SESSION_ENDED = /请登录|未登录|没有登录|登录已过期|登录状态.*失效|token.*(无效|失效)/i

let pendingCheck: Promise<LoggedInUser | null> | null = null
/** Token of the logout request in progress, which isn't sent twice. */
let loggingOutToken: string | null = null
let openingLogin = false

setLoginHandlers({
  openLoginPage: () => void redirectToLogin(),
  endSession: () => endSession({ expired: true }),
  // If this chunk fails to load, the next start checks again.
  onRefused: () =>
    void import('./login/deletedAccount')
      .then(({ clearDataOfDeletedAccount }) => clearDataOfDeletedAccount())
      .catch(() => {}),
})

/**
 * Starts a session. Unless this user is already signed in, first removes stored user data, except their own drafts
 * and tickets. Without `token`, the one that `http` has stored from the reply is used.
 */
function beginSession(token: string | undefined, user: LoggedInUser): void {
  const id = session.userIdOf(user)
  const lastUserId = session.lastUserId()
  if (lastUserId && lastUserId !== id) imgCache.clearImageCache()
  if (!id || id !== session.currentUserId()) {
    events.emit('bz:logout')
    clearUserData(id)
    removeUserFiles()
  }
  pendingCheck = null
  if (token) session.setToken(token)
  session.setUserInfo(user)
}

/**
 * Checks the login with the server: returns the current user record, or null if the session has ended. If the
 * check fails for another reason, returns the stored record. Never rejects.
 */
function verifyLoginStatus(): Promise<LoggedInUser | null> {
  if (pendingCheck) return pendingCheck

  const check: Promise<LoggedInUser | null> = fetchUser(() => pendingCheck === check).finally(() => {
    if (pendingCheck === check) pendingCheck = null
  })
  pendingCheck = check
  return check
}

/** `isCurrent` guards against a race condition: after a change of session, the reply is dropped. */
async function fetchUser(isCurrent: () => boolean): Promise<LoggedInUser | null> {
  logger.log('[auth] 验证登录状态，请求 /open/mine/userinfo')
  const token = session.getToken()
  try {
    const { code, msg, data } = await http.get<LoggedInUser | null>(
      '/open/mine/userinfo',
      {},
      { silent: true },
    )
    if (!isCurrent()) return session.getUserInfo()
    if (data) {
      session.setUserInfo(data)
      return data
    }
    logger.log('[auth] 后端返回未登录，code:', code, 'msg:', msg)
  } catch (error) {
    const { code, message } = error as ApiError
    logger.warn('[auth] 验证登录状态失败:', message)
    const hasEnded = code === 401 || code === 403 || SESSION_ENDED.test(message)
    if (!hasEnded || !isCurrent() || session.getToken() !== token) return session.getUserInfo()
  }
  session.removeUserInfo()
  return null
}

/**
 * Removes the session and the user's data. If the session has `expired`, without a logout, their drafts, tickets and
 * files stay: a form may still be open. The login of another user removes them.
 */
function clearLocalAuth({ expired = false } = {}): void {
  pendingCheck = null
  const owner = expired ? session.localDataOwner() : ''
  try {
    session.removeSession({ expired })
  } catch (error) {
    logger.warn('[auth] 本地登录信息清除失败', error)
  }
  clearUserData(owner)
  if (expired) return

  removeUserFiles()
  imgCache.clearImageCache()
}

function clearSessionCookie(): void {
  runtime.clearCookies(clientConfig.baseUrl, ['Authorization', 'satoken'])
}

/** Ends the session on this device only: without the user's consent, the app may not send a logout. */
function dropLocalSession(): void {
  events.emit('bz:logout')
  clearLocalAuth()
  clearSessionCookie()
  logger.log('[auth] 本地会话已清除（隐私授权撤回 / 仅浏览）')
}

/** Logs out, also on the server, without waiting for its reply. The caller opens the next page. */
function logout(): void {
  endSession({ expired: false })
}

function endSession(how: { expired: boolean }): void {
  events.emit('bz:logout')
  const token = session.getToken()
  const isAlreadySent = loggingOutToken !== null && (token === loggingOutToken || !token)
  if (!isAlreadySent) void sendLogout(token, how) // before `clearLocalAuth` removes the token

  clearLocalAuth(how)
  clearSessionCookie()
  logger.log('[auth] 已退出登录')
}

async function sendLogout(token: string, { expired }: { expired: boolean }): Promise<void> {
  loggingOutToken = token
  const reply = http.post('/open/auth/logout', {}, { silent: true })
  if (!expired)
    import('./login/logoutOutbox').then(({ queueLogout }) => queueLogout(token, reply)).catch(() => {})
  try {
    await reply
    logger.log('[auth] 后端退出成功')
  } catch (error) {
    logger.warn('[auth] 后端退出失败:', (error as Error).message)
  }
  if (loggingOutToken === token) loggingOutToken = null
}

/**
 * Opens the login page, which returns to `target` or else to the current page. The login page replaces the current one
 * if that requires a login and has no unsaved input.
 */
async function redirectToLogin(target = ''): Promise<void> {
  if (!privacy.isAgreed()) return privacy.promptAgree('登录需要同意《服务协议》与《隐私政策》后才能使用。')
  if (openingLogin) return

  openingLogin = true
  try {
    await openLogin(normalizeRedirectPath(target || getCurrentPageUrl()))
  } finally {
    openingLogin = false
  }
}

async function openLogin(target: string): Promise<unknown> {
  const url = navigation.pageUrl('/pages/login/login', { redirect: target })
  const pages = navigation.pages()
  const routes = pages.map((page) => page.route)
  const top = routes.at(-1) ?? ''
  if (top.startsWith(LOGIN_FOLDER)) return

  const loginIndex = routes.findIndex((route) => route.startsWith(LOGIN_FOLDER))
  if (loginIndex >= 0) return navigation.back(routes.length - 1 - loginIndex)
  const isReplaced = isAuthRequired(`/${top}`) && !hasUnsavedInput(pages.at(-1)!)
  if (isReplaced) return navigation.redirect(url).catch(() => navigation.relaunch(url))
  return navigation.push(url).catch(() => navigation.redirect(url))
}

/** URL of the current page; empty before the first page opens. */
function getCurrentPageUrl(): string {
  return navigation.pages().at(-1)?.fullPath ?? ''
}

export const auth = {
  isAuthRequired,
  normalizeRedirectPath,
  getCurrentPageUrl,
  getToken: session.getToken,
  setToken: session.setToken,
  getUserInfo: session.getUserInfo,
  isLoggedIn: session.isLoggedIn,
  currentUserId: session.currentUserId,
  beginSession,
  verifyLoginStatus,
  clearLocalAuth: () => clearLocalAuth(),
  clearSessionCookie,
  dropLocalSession,
  logout,
  redirectToLogin,
}
