/** What every server call answers. Code 0 and 200 mean success; any other rejects with an `ApiError`. */
export interface ApiResponse<T = any> {
  code: number
  msg: string
  data: T
  /** Of a form that is refused: where its fault is. */
  field?: string
}

export interface RequestOptions {
  /** The user sees nothing of a failure: no prompt, no toast, no way to the login page. */
  silent?: boolean
  /** Belongs to the app and to no page: whether it gets a reply says nothing about what the page shows. */
  background?: boolean
  /** A write that carries out the withdrawal of consent, and so needs none. */
  withoutConsent?: boolean
  /** False when the page shows a failure itself; the login is still looked after. */
  errorToast?: boolean
  /** Identical calls made meanwhile share this one's reply, so a double tap writes once. */
  dedupe?: boolean
  /** In ms; 30000 unless given. */
  timeout?: number
  contentType?: 'json'
  header?: Record<string, string>
  /** Takes the place of the configured API host. */
  baseUrl?: string
}

/**
 * The server's refusal. Its message is meant for the user, who has seen it unless the caller kept it quiet.
 * Only this kind of failure has a `code`.
 */
export class ApiError extends Error {
  readonly code: number
  /** The whole reply. */
  readonly data: ApiResponse

  constructor(message: string, reply: ApiResponse) {
    super(message)
    this.name = 'ApiError'
    this.code = reply.code
    this.data = reply
  }
}
