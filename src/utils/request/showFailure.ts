import * as dialogs from '@/platform/dialogs'

const LOGIN_MISSING = /请登录|未登录|没有登录|登录.*(过期|失效)|token.*(无效|失效)/i

const toasted = new WeakSet<object>()

/** Notes that the user has read why something failed, and returns the failure. */
export function markAsShown<Failure extends object>(failure: Failure): Failure {
  toasted.add(failure)
  return failure
}

/** `http` tells most failures itself, and answers a missing login: a further toast would cover its own. */
export function isErrorAlreadyToasted(error: unknown): boolean {
  const { code } = (error ?? {}) as { code?: number }
  return code !== undefined || isLoginMissing(error) || toasted.has(error as object)
}

/** Whatever failed, only a login helps. */
export const isLoginMissing = (error: unknown): boolean =>
  LOGIN_MISSING.test((error as Error | undefined)?.message ?? '')

/** What a form throws itself is written for its user; the platform's own errors are English. */
const CHINESE = /[\u4e00-\u9fff]/

/** Why something failed, if that is said in words for users; else `text`. */
export function failureText(error: unknown, text: string): string {
  const { message = '' } = (error ?? {}) as { message?: string }
  return CHINESE.test(message) ? message : text
}

/** Tells the user of a failure, unless that has happened already: in its own words, or else with this text. */
export function showFailure(error: unknown, text: string): void {
  if (!isErrorAlreadyToasted(error)) dialogs.toast(failureText(error, text))
}
