import { PlatformError } from './errors'

const DEFAULT_TIMEOUT_MS = 60000

export interface XhrRequest {
  url: string
  method?: string
  headers?: Record<string, string>
  body?: XMLHttpRequestBodyInit
  /** In ms, for the whole request; 0 means no limit. */
  timeout?: number
  /** Whether cookies are sent to another origin. */
  credentials?: boolean
  replyType?: 'text' | 'blob'
  signal?: AbortSignal
  onSent?: (progress: ProgressEvent) => void
  onReceived?: (progress: ProgressEvent) => void
}

export interface XhrReply<Body> {
  status: number
  /** Names in lower case. */
  headers: Record<string, string>
  body: Body
}

/**
 * Sends an HTTP request. Resolves for any status; rejects only without a reply, as a `PlatformError` of
 * `operation`.
 */
export function sendXhr<Body = string>(operation: string, o: XhrRequest): Promise<XhrReply<Body>> {
  return new Promise((resolve, reject) => {
    const fail = (reason: string) => reject(new PlatformError(operation, reason))
    if (o.signal?.aborted) return fail('abort')

    const xhr = new XMLHttpRequest()
    xhr.onload = () => resolve({ status: xhr.status, headers: headersOf(xhr), body: xhr.response as Body })
    xhr.onerror = () => fail('no reply')
    xhr.ontimeout = () => fail('timeout')
    xhr.onabort = () => fail('abort')
    xhr.onprogress = (event) => xhr.status < 400 && o.onReceived?.(event) // no progress for an error page
    if (o.onSent) xhr.upload.onprogress = o.onSent // a listener causes a preflight request, so only if needed
    o.signal?.addEventListener('abort', () => xhr.abort())

    try {
      xhr.open(o.method ?? 'GET', o.url)
      xhr.responseType = o.replyType ?? 'text'
      xhr.timeout = o.timeout ?? DEFAULT_TIMEOUT_MS
      xhr.withCredentials = o.credentials ?? false
      for (const [name, value] of Object.entries(o.headers ?? {})) xhr.setRequestHeader(name, value)
      xhr.send(o.body)
    } catch {
      fail('invalid request') // the browser's own error has a `code`, as if the server had answered
    }
  })
}

function headersOf(xhr: XMLHttpRequest): Record<string, string> {
  const lines = xhr.getAllResponseHeaders().trim().split(/\r?\n/)
  return Object.fromEntries(
    lines.filter(Boolean).map((line) => {
      const colon = line.indexOf(':')
      return [line.slice(0, colon).toLowerCase(), line.slice(colon + 1).trim()]
    }),
  )
}
