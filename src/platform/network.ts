import { type XhrReply, sendXhr } from './xhr'
import { listen } from './listen'

export { connectSocket, type Socket } from './socket'
export { download, type Downloaded, type Transfer, upload } from './transfers'

export interface HttpReply {
  status: number
  /** Names in lower case. */
  headers: Record<string, string>
  /** The parsed JSON if the body is an object or array, otherwise its text. */
  data: any
}

export interface HttpRequest {
  url: string
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE'
  /** Sent as the query of a GET or DELETE, otherwise as the body. An object becomes form fields. */
  data?: object | string
  headers?: Record<string, string>
  /** In ms. */
  timeout?: number
  credentials?: boolean
  /** Never parses the body. */
  asText?: boolean
}

/** HTTP client. Resolves for any status; rejects only without a reply. */
export async function request({ data, asText, ...settings }: HttpRequest): Promise<HttpReply> {
  const content = typeof data === 'object' ? formFields(data) : data
  const hasBody = settings.method === 'POST' || settings.method === 'PUT'
  const reply: XhrReply<string> = await sendXhr(
    'request',
    hasBody ? { ...settings, body: content } : { ...settings, url: withQuery(settings.url, content) },
  )
  return { status: reply.status, headers: reply.headers, data: asText ? reply.body : parse(reply.body) }
}

/** Omits undefined fields. Null becomes an empty value, objects and arrays JSON. */
function formFields(data: object): URLSearchParams {
  const fields = new URLSearchParams()
  for (const [name, value] of Object.entries(data)) {
    if (value === undefined) continue
    const text = typeof value === 'object' ? JSON.stringify(value) : String(value)
    fields.append(name, value === null ? '' : text)
  }
  return fields
}

function withQuery(url: string, query: URLSearchParams | string = ''): string {
  const text = String(query)
  if (!text) return url
  return url + (url.includes('?') ? '&' : '?') + text
}

/** Parses objects and arrays only: an error page or a bare `0` stays text. */
function parse(body: string): unknown {
  if (!/^\s*[{[]/.test(body)) return body
  try {
    return JSON.parse(body)
  } catch {
    return body
  }
}

/** True doesn't mean that the server can be reached. */
export const isConnected = (): boolean => navigator.onLine

/** "none" when offline, "unknown" if the browser doesn't tell. */
export async function networkType(): Promise<string> {
  return currentType()
}

export function onNetworkChange(listener: (state: { connected: boolean; type: string }) => void): () => void {
  return listen(window, ['online', 'offline'], () =>
    listener({ connected: isConnected(), type: currentType() }),
  )
}

function currentType(): string {
  if (!isConnected()) return 'none'
  const { connection } = navigator as Navigator & { connection?: { type?: string } }
  return connection?.type ?? 'unknown'
}
