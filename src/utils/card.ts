import { chatApi } from '@/api/chat'
import type { Id } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import { logger } from './logger'
import type { ApiError } from './request'
import { failureText } from './request/showFailure'

export interface CardSendResult {
  /** The request has reached the other user, now or earlier. */
  ok: boolean
  /** The request had already been sent. */
  duplicate: boolean
  /** Reply to a new request. */
  data: { sessionId?: number | null } | null
  msg: string
}

const ALREADY_SENT = 409
const FAILED = '名片发送失败，请稍后重试'
/** Error messages of `http` that users wouldn't understand. */
const TECHNICAL_MESSAGE = /错误页面|error|https?:\/\//i

const failureResult = (msg: string): CardSendResult => ({ ok: false, duplicate: false, data: null, msg })

/**
 * Sends a request to exchange business cards. Shows a toast for a failure or duplicate; the caller confirms a
 * success.
 */
export async function sendBusinessCard(targetUserId: Id): Promise<CardSendResult> {
  if (!targetUserId) {
    dialogs.toast('用户信息加载中')
    return failureResult('用户信息加载中')
  }

  dialogs.showLoading('发送中...', { mask: true })
  try {
    const { data } = await chatApi.sendCard(targetUserId)
    dialogs.hideLoading()
    return { ok: true, duplicate: false, data: data ?? null, msg: '' }
  } catch (error) {
    dialogs.hideLoading()
    logger.error('发送名片失败', error)
    const { code, message = '' } = error as ApiError
    if (code === ALREADY_SENT) {
      dialogs.toast('您已向该用户递出过名片')
      return { ok: true, duplicate: true, data: null, msg: message }
    }
    const reason = failureText(error, FAILED)
    dialogs.toast(TECHNICAL_MESSAGE.test(reason) ? FAILED : reason)
    return failureResult(message)
  }
}
