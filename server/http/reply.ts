/** A refused request. The app shows `message` to the user. */
export class ApiError extends Error {
  constructor(
    readonly code: number,
    message: string,
    readonly httpStatus = 200,
    readonly field?: string,
    readonly data?: object,
  ) {
    super(message)
  }
}

/**
 * Refuses a request: 400 invalid input, 404 not found, 409 not possible in the current state, 429 too many requests,
 * 460 not allowed, or the content was taken offline. Never 401 or 403, nor a text about logging in: they end the app's
 * session (see `requireUser`). `field` is the app's name for the invalid field of a form; `data` is what the app needs
 * to continue.
 */
export function fail(code: number, text: string, field?: string, data?: object): never {
  throw new ApiError(code, text, 200, field, data)
}

/** A reply that isn't just `data`, but has a message or further fields. */
export class RawReply<Body = unknown> {
  constructor(readonly body: Body) {}
}

export const replyWith = <Data>(more: { msg?: string; data?: Data; [field: string]: unknown }) =>
  new RawReply({ code: 0, msg: '', ...more })
