import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'
import type { HttpReply } from '@/platform/network'
import { logger } from '../logger'
import { privacy } from '../privacy'
import { markAsShown } from './showFailure'
import { isAuthRequired } from '@/utils/login/loginPaths'
import { getToken, setToken } from '@/utils/login/session'
import { ApiError, type ApiResponse, type RequestOptions } from './types'

/** A request in progress, with what is needed to handle its reply. */
export interface Sent {
  url: string
  /** Method and URL, for the log. */
  title: string
  /** The token it was sent with. A late reply must not affect another login. */
  token: string
  /** The page shows connection and server errors itself. */
  inlineErrors: boolean
  options: RequestOptions
}

const LOGIN_FAILURE = /请登录|未登录|token.*无效|登录.*过期/i
const HTML_PAGE = /^\s*(<!doctype|<html)/i

const loginHandlers = { openLoginPage() {}, endSession() {}, askForLogin() {}, onRefused() {} }

/** Sets the handlers for replies that require a login. Injected, because they depend on this HTTP client. */
export function setLoginHandlers(handlers: Partial<typeof loginHandlers>): void {
  Object.assign(loginHandlers, handlers)
}

/** Returns the response body, or throws the error that the reply stands for. */
export function readReply(sent: Sent, { status, headers, data: body }: HttpReply): ApiResponse {
  const { url, title, inlineErrors, options } = sent
  const inlineOptions = inlineErrors ? { ...options, errorToast: false } : options
  const sameLogin = getToken() === sent.token

  if (status === 401 || status === 403) throw unauthorized(options, sameLogin)
  if (status === 404) {
    if (!options.silent) logger.error(`[HTTP] 404 Not Found: ${title}`)
    throw failure('接口不存在(404)', inlineOptions, `接口不存在: ${url}`)
  }
  if (status >= 500) throw failure('服务器错误', inlineOptions)
  if (typeof body === 'string' && HTML_PAGE.test(body)) {
    if (!options.silent) logger.error(`[HTTP] HTML响应(期望JSON) <== ${title}`)
    throw failure('接口返回异常', inlineOptions, `后端返回了错误页面: ${url}`)
  }

  const newToken = headers.authorization || body?.data?.token
  if (newToken && sameLogin) setToken(newToken)

  if (isSuccess(body)) return body
  throw toApiError(body, options, sameLogin)
}

/** A body without a code, such as a plain list, is a success. */
export function isSuccess(body: ApiResponse | undefined): boolean {
  return body?.code === undefined || body.code === 0 || body.code === 200
}

/** Returns the error for HTTP status 401 and 403. May open the login page, but keeps the session. */
function unauthorized(options: RequestOptions, sameLogin: boolean): Error {
  if (privacy.isBrowsing()) return new Error('privacy_browsing_only')
  if (!sameLogin) return new Error('您还没有登录')

  if (!options.silent) loginHandlers.openLoginPage()
  return failure('您还没有登录', options)
}

export const isLoginInvalid = ({ code, msg = '' }: ApiResponse): boolean =>
  code === 401 || code === 403 || LOGIN_FAILURE.test(msg)

/** Whether the current page requires a login: then the user is asked for one even after a silent request. */
const isPersonalPage = (): boolean => isAuthRequired(`/${navigation.pages().at(-1)?.route ?? ''}`)

/**
 * Returns the error for an error code in the response body. Shows its message, or ends an invalid session and asks for
 * a login, unless `options` prevent that.
 */
export function toApiError(body: ApiResponse, options: RequestOptions, sameLogin: boolean): ApiError {
  const message = body.msg || '操作失败'

  if (!isLoginInvalid(body)) toast(message, options)
  else if (sameLogin && !privacy.isBrowsing()) {
    if (!options.silent || isPersonalPage()) {
      loginHandlers.endSession()
      loginHandlers.askForLogin()
    }
    loginHandlers.onRefused()
  }
  return new ApiError(message, body)
}

function failure(text: string, options: RequestOptions, message = text): Error {
  const error = new Error(message)
  if (!wantsToast(options)) return error
  dialogs.toast(text)
  return markAsShown(error)
}

function toast(text: string, options: RequestOptions): void {
  if (wantsToast(options)) dialogs.toast(text)
}

export function wantsToast({ silent, errorToast }: RequestOptions): boolean {
  return !silent && errorToast !== false
}
