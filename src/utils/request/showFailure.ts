import * as dialogs from '@/platform/dialogs'

const LOGIN_MISSING = /请登录|未登录|没有登录|登录.*(过期|失效)|token.*(无效|失效)/i

const toasted = new WeakSet<object>()

/** Marks an error whose message the user has already seen, and returns it. */
export function markAsShown<Failure extends object>(failure: Failure): Failure {
  toasted.add(failure)
  return failure
}

/** Whether `http` has already dealt with this error: it shows most errors itself, and asks for a missing login. */
export function isErrorAlreadyToasted(error: unknown): boolean {
  const { code } = (error ?? {}) as { code?: number }
  return code !== undefined || isLoginMissing(error) || toasted.has(error as object)
}

export const isLoginMissing = (error: unknown): boolean =>
  LOGIN_MISSING.test((error as Error | undefined)?.message ?? '')

/** Messages for users are in Chinese, those of the platform in English. */
const CHINESE = /[\u4e00-\u9fff]/

/** The error's message if it is meant for users, or else `text`. */
export function failureText(error: unknown, text: string): string {
  const { message = '' } = (error ?? {}) as { message?: string }
  return CHINESE.test(message) ? message : text
}

/** Shows a toast for an error, unless the user has already seen one. */
export function showFailure(error: unknown, text: string): void {
  if (!isErrorAlreadyToasted(error)) dialogs.toast(failureText(error, text))
}
