import { PlatformError } from './errors'

const DEFAULT_TIMEOUT_MS = 60000

export interface XhrRequest {
  url: string
  method?: string
  headers?: Record<string, string>
  body?: XMLHttpRequestBodyInit
  /** In ms, for all of it; 0 for as long as it takes. */
  timeout?: number
  /** Whether the host's cookies travel along. */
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
 * One HTTP exchange, under every request, upload and download. Any status is an answer;
 * only "no reply" rejects, as `operation`'s failure.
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
    xhr.onprogress = (event) => xhr.status < 400 && o.onReceived?.(event) // an error page is no part of it
    if (o.onSent) xhr.upload.onprogress = o.onSent // a listener costs a preflight, so only when wanted
    o.signal?.addEventListener('abort', () => xhr.abort())

    try {
      xhr.open(o.method ?? 'GET', o.url)
      xhr.responseType = o.replyType ?? 'text'
      xhr.timeout = o.timeout ?? DEFAULT_TIMEOUT_MS
      xhr.withCredentials = o.credentials ?? false
      for (const [name, value] of Object.entries(o.headers ?? {})) xhr.setRequestHeader(name, value)
      xhr.send(o.body)
    } catch {
      fail('invalid request') // the browser's own error carries a `code`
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
