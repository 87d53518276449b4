import * as dialogs from '@/platform/dialogs'

const LOGIN_MISSING = /请登录|未登录|没有登录|登录.*(过期|失效)|token.*(无效|失效)/i

/** `http` answers the server's refusals and a missing login itself: a further toast would cover its own. */
export function isErrorAlreadyToasted(error: unknown): boolean {
  const { code, message } = (error ?? {}) as { code?: number; message?: string }
  return code !== undefined || LOGIN_MISSING.test(message ?? '')
}

/** Tells the user of a failure, unless that has happened already. */
export function showFailure(error: unknown, text: string): void {
  if (!isErrorAlreadyToasted(error)) dialogs.toast(text)
}
