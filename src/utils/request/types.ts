/** Response body of almost all endpoints. Code 0 and 200 mean success. */
export interface ApiResponse<T = any> {
  code: number
  msg: string
  data: T
  /** The invalid field of a rejected form. */
  field?: string
}

export interface RequestOptions {
  /** Hides failures: no toast, no prompt. Only a page that requires a login still asks for it. */
  silent?: boolean
  /** Independent of the open page, which ignores its success or failure. A background write isn't retried. */
  background?: boolean
  /** Allowed without consent: for a logout, which must arrive even after consent was withdrawn. */
  withoutConsent?: boolean
  /** False if the page shows errors itself. An expired login is still handled. */
  errorToast?: boolean
  /** Deduplication: identical calls share one reply while it is pending, so a double tap writes once. */
  dedupe?: boolean
  /** In ms; 30000 by default. */
  timeout?: number
  contentType?: 'json'
  header?: Record<string, string>
  /** Replaces the configured API host. */
  baseUrl?: string
}

/**
 * An error code in the response body. The user has seen its message or a login prompt, unless the options prevent
 * that. Other errors of `http` have no `code`.
 */
export class ApiError extends Error {
  readonly code: number
  /** The whole response body. */
  readonly data: ApiResponse

  constructor(message: string, reply: ApiResponse) {
    super(message)
    this.name = 'ApiError'
    this.code = reply.code
    this.data = reply
  }
}
