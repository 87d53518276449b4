/*
 * Uploads a file and turns the reply into a body or an error, apart from the `readReply` path of
 * other requests. Consent is checked first, then the file is sent and the reply text parsed.
 * Success returns the body, an invalid login goes to `toApiError`, and other refusals become a
 * toast and a marked error.
 */
import * as dialogs from '@/platform/dialogs'
import type { HttpReply } from '@/platform/network'
import * as transfers from '@/platform/transfers'
import { clientConfig } from '../clientConfig'
import { logger } from '../logger'
import { privacy } from '../privacy'
import { markAsShown } from './showFailure'
import { restartIfAccountChanged } from '@/utils/login/accountSwitch'
import { getToken } from '@/utils/login/session'
import { isLoginInvalid, isSuccess, toApiError } from './reply'
import type { ApiResponse, RequestOptions } from './types'

/** Aborts an upload that makes no progress for this long. */
const STALL_TIMEOUT_MS = 120_000
const MAX_LOGGED_CHARACTERS = 200

interface UploadOptions extends Pick<RequestOptions, 'silent'> {
  onProgress?: (percent: number) => void
}

/** Uploads a local file, with `formData` as further fields. Without a reply, the caller shows the error. */
export async function upload<T = any>(
  url: string,
  filePath: string,
  name = 'file',
  formData: Record<string, string> = {},
  { silent, onProgress }: UploadOptions = {},
): Promise<ApiResponse<T>> {
  restartIfAccountChanged()
  if (!privacy.isAgreed()) {
    if (!silent) privacy.promptAgree('上传文件需要同意《服务协议》与《隐私政策》后才能使用。')
    logger.log('[HTTP] 未同意隐私政策，拦截上传', url)
    throw new Error('privacy_not_agreed')
  }

  // Read before the wait, to compare afterwards: if the user has logged in anew during a long
  // upload, a late refusal must not end the new session.
  const token = getToken()
  const { status, data: text } = await send(url, filePath, name, formData, onProgress)
  const body = parse(text)
  // Must come before `isSuccess`, which takes a missing body for a success.
  if (status === 200 && body === undefined) {
    logger.error('[http.upload] JSON解析失败:', text.slice(0, MAX_LOGGED_CHARACTERS))
    throw new Error('服务器响应异常')
  }
  if (status === 200 && isSuccess(body)) return body
  // `toApiError` asks for a login instead of showing a toast, so this case leaves before the toast
  // below.
  if (status === 200 && isLoginInvalid(body)) throw toApiError(body, { silent }, getToken() === token)

  const message = status === 200 ? body.msg || '上传失败' : statusText(status, body)
  if (status !== 200) logger.error('[http.upload] HTTP错误:', status, message)
  if (silent) throw new Error(message)
  dialogs.toast(message)
  // The mark keeps `showFailure` in a caller from showing a second toast.
  throw markAsShown(new Error(message))
}

async function send(
  url: string,
  path: string,
  name: string,
  fields: Record<string, string>,
  onProgress?: (percent: number) => void,
): Promise<HttpReply> {
  const token = getToken()
  try {
    return await transfers.upload({
      url: clientConfig.baseUrl + url,
      path,
      name,
      fields,
      headers: token ? { Authorization: token } : {},
      timeout: STALL_TIMEOUT_MS,
      credentials: true,
      onProgress: onProgress && (({ percent }) => onProgress(percent)),
    })
  } catch (failure) {
    logger.error('[http.upload] 网络错误:', failure)
    // Left unmarked, as no toast has appeared here.
    throw failure
  }
}

function parse(text: string): any {
  try {
    return JSON.parse(text)
  } catch {
    // `JSON.parse` never returns undefined, so this value can only mean invalid JSON; a valid
    // `null` stays distinct.
    return undefined
  }
}

/**
 * Accepts an undefined body, since an error status may come with plain text or HTML.
 */
function statusText(status: number, body: { msg?: string; message?: string } | undefined): string {
  if (status === 413) return '文件过大，上传被服务器拒绝，请选择更小的文件'
  return body?.msg || body?.message || `服务器错误(${status})`
}
