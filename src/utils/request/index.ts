import { redact } from '@/platform/console'
import * as navigation from '@/platform/navigation'
import * as network from '@/platform/network'
import { clientConfig } from '../clientConfig'
import { logger } from '../logger'
import { networkState } from '@/utils/offline/networkState'
import { privacy } from '../privacy'
import { randomId } from '../randomId'
import { noteServerTime } from '../serverTime'
import { markAsShown } from './showFailure'
import { restartIfAccountChanged } from '@/utils/login/accountSwitch'
import { currentUserId, getToken } from '@/utils/login/session'
import { isQuiet, hasInlineErrors } from './inlineErrors'
import { readReply, type Sent, wantsToast } from './reply'
import type { ApiResponse, RequestOptions } from './types'
import { upload } from './upload'

export { withInlineErrors, quietly } from './inlineErrors'
export { setLoginHandlers } from './reply'
export { ApiError, type ApiResponse, type RequestOptions } from './types'

type Method = 'GET' | 'POST' | 'PUT' | 'DELETE'

const REQUEST_TIMEOUT_MS = 30000
/** Timeout of the retry, unless the request's own is shorter. The user has already waited for the first try. */
const RETRY_TIMEOUT_MS = 8000
/**
 * A write is only retried so soon after its first try. The server stores the answer for two minutes, and a phone that
 * has slept notices the failure much later.
 */
const RETRY_WITHIN_MS = 60_000
const MAX_LOGGED_CHARACTERS = 300

const inFlight = new Map<string, Promise<ApiResponse>>()

/** Whether the server knows idempotency keys. An older one would run a retried write twice. */
let knowsKeys = false

/** Reads consent and token before the first `await`: they may be cleared right after the call, as with a logout. */
async function call(
  method: Method,
  path: string,
  data: object,
  options: RequestOptions,
): Promise<ApiResponse> {
  restartIfAccountChanged()
  const url = path.startsWith('http') ? path : (options.baseUrl ?? clientConfig.baseUrl) + path
  const isAllowed = method === 'GET' || options.withoutConsent || privacy.isAgreed()
  if (!isAllowed) return refuseWrite(`${method} ${url}`, options)
  if (!options.dedupe) return send(method, url, data, options)

  const key = JSON.stringify([currentUserId(), method, url, sortedFields(data)])
  const running = inFlight.get(key)
  if (running) {
    logger.log('[HTTP] 命中在飞去重，复用未完成请求', method, path)
    return running
  }

  const reply = send(method, url, data, options).finally(() => inFlight.delete(key))
  inFlight.set(key, reply)
  return reply
}

function refuseWrite(title: string, { silent }: RequestOptions): Promise<never> {
  if (!silent) privacy.promptForUse()
  logger.log('[HTTP] 未同意隐私政策，拦截写请求', title)
  return Promise.reject(new Error('privacy_not_agreed'))
}

function sortedFields(data: object): string[][] {
  return Object.entries(data)
    .map(([name, value]) => [name, typeof value === 'object' ? JSON.stringify(value) : String(value)])
    .sort(([a], [b]) => (a < b ? -1 : 1))
}

async function send(
  method: Method,
  url: string,
  data: object,
  options: RequestOptions,
): Promise<ApiResponse> {
  const inlineErrors = hasInlineErrors()
  const quiet = isQuiet()
  const sent: Sent = { url, title: `${method} ${url}`, token: getToken(), inlineErrors, options }
  logger.log(`[HTTP] ${sent.title}`, data)

  const page = options.background ? null : navigation.pages().at(-1)
  const request = {
    url,
    method,
    data: content(method, data, options),
    headers: headers(method, sent),
    timeout: options.timeout || REQUEST_TIMEOUT_MS,
    credentials: true,
  }
  const retryUntil = Date.now() + RETRY_WITHIN_MS
  let reply: network.HttpReply
  try {
    reply = await network.request(request).catch((failure) => {
      const isRepeatable = method !== 'GET' && !options.background && knowsKeys && Date.now() < retryUntil
      if (!isRepeatable || !network.isConnected()) throw failure
      // The first try may have arrived: with the same idempotency key, the write still runs only once.
      return network.request({ ...request, timeout: Math.min(RETRY_TIMEOUT_MS, request.timeout) })
    })
  } catch (failure) {
    logger.error(`[HTTP] FAIL ${sent.title}`, JSON.stringify(failure))
    networkState.reportRequestFail(failure, page, quiet)
    if (!inlineErrors && wantsToast(options) && networkState.notifyOffline()) markAsShown(failure as Error)
    throw failure
  }

  networkState.markOnline(page)
  noteServerTime(Date.parse(reply.headers.date ?? ''))
  knowsKeys ||= 'knows-idempotency-key' in reply.headers
  logReply(sent, reply)
  return readReply(sent, reply)
}

function content(method: Method, data: object, { contentType }: RequestOptions): object | string {
  if (contentType === 'json') return JSON.stringify(data)
  if (method !== 'GET') return data
  return Object.fromEntries(Object.entries(data).filter(([, value]) => value != null))
}

function headers(method: Method, { token, options }: Sent): Record<string, string> {
  const form = method === 'POST' || method === 'PUT' ? 'application/x-www-form-urlencoded' : ''
  const type = options.contentType === 'json' ? 'application/json' : form
  return {
    ...(type && { 'Content-Type': type }),
    ...options.header,
    ...(token && { Authorization: token }),
    ...(method !== 'GET' && { 'Idempotency-Key': randomId() }), // a retry gets the first reply
  }
}

function logReply({ title }: Sent, { status, data }: network.HttpReply): void {
  if (!clientConfig.debug) return
  const shown = JSON.stringify(redact(data)) ?? ''
  logger.log(`[HTTP] Response ${status} <== ${title}`, shown.slice(0, MAX_LOGGED_CHARACTERS))
}

/**
 * HTTP client. Resolves with the response body, and rejects if there is no reply or the server reports an error.
 * Shows the error, unless the options or `withInlineErrors` prevent it. A write without a reply is retried once if
 * the device is online; background requests and uploads aren't.
 */
export const http = {
  get: <T = any>(url: string, params: object = {}, options: RequestOptions = {}): Promise<ApiResponse<T>> =>
    call('GET', url, params, options),

  /** Sends URL-encoded form fields, unless the options have `contentType: 'json'`. */
  post: <T = any>(url: string, data: object = {}, options: RequestOptions = {}): Promise<ApiResponse<T>> =>
    call('POST', url, data, options),

  postJson: <T = any>(
    url: string,
    data: object = {},
    options: RequestOptions = {},
  ): Promise<ApiResponse<T>> => call('POST', url, data, { ...options, contentType: 'json' }),

  put: <T = any>(url: string, data: object = {}, options: RequestOptions = {}): Promise<ApiResponse<T>> =>
    call('PUT', url, data, options),

  delete: <T = any>(url: string, data: object = {}, options: RequestOptions = {}): Promise<ApiResponse<T>> =>
    call('DELETE', url, data, options),

  upload,
}
