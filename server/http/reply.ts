/** A request that is turned down. The app shows `message` to its user. */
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
 * Turns a request down: 400 bad input, 404 gone, 409 already done, 429 too often, 460 not allowed or taken offline.
 * Never 401 or 403, nor a text about logging in: they end the app's session (see `requireUser`). `field` names the one
 * of a form that is wrong, as the app does; `data` is what the app needs to go on.
 */
export function fail(code: number, text: string, field?: string, data?: object): never {
  throw new ApiError(code, text, 200, field, data)
}

/** A reply that is not just `data`: with a text to show, or a field beside `data`. */
export class RawReply {
  constructor(readonly body: unknown) {}
}

export const replyWith = (more: { msg?: string; data?: unknown; [field: string]: unknown }) =>
  new RawReply({ code: 0, msg: '', ...more })
