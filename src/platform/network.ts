import { type XhrReply, sendXhr } from './xhr'
import { listen } from './listen'

export { connectSocket, type Socket } from './socket'
export { download, type Downloaded, type Transfer, upload } from './transfers'

export interface HttpReply {
  status: number
  /** Names in lower case. */
  headers: Record<string, string>
  /** The JSON value of an object or a list, else the body's text. */
  data: any
}

export interface HttpRequest {
  url: string
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE'
  /** The query of a GET or DELETE, else the body: a text as it is, an object as form fields. */
  data?: object | string
  headers?: Record<string, string>
  timeout?: number
  credentials?: boolean
  /** Leaves the body a text in any case. */
  asText?: boolean
}

/** Sends one request. Any HTTP status resolves; only "no reply" rejects. */
export async function request({ data, asText, ...settings }: HttpRequest): Promise<HttpReply> {
  const content = typeof data === 'object' ? formFields(data) : data
  const hasBody = settings.method === 'POST' || settings.method === 'PUT'
  const reply: XhrReply<string> = await sendXhr(
    'request',
    hasBody ? { ...settings, body: content } : { ...settings, url: withQuery(settings.url, content) },
  )
  return { status: reply.status, headers: reply.headers, data: asText ? reply.body : parse(reply.body) }
}

/** Absent fields are left out, null is the empty text, records and lists travel as JSON text. */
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

/** Only objects and lists are JSON to the app: an error page or a bare `0` stays the text it is. */
function parse(body: string): unknown {
  if (!/^\s*[{[]/.test(body)) return body
  try {
    return JSON.parse(body)
  } catch {
    return body
  }
}

/** False when the device surely reaches nothing. */
export const isConnected = (): boolean => navigator.onLine

/** The kind of connection, as far as the browser tells; "none" means offline. */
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
