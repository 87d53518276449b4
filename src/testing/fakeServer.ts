import { onTestFinished, vi } from 'vitest'

export interface SeenRequest {
  method: string
  /** Path without host and query. */
  path: string
  query: Record<string, string>
  headers: Record<string, string>
  body: any
}

export interface FakeReply {
  status?: number
  headers?: Record<string, string>
  /** Sent as JSON; a string is sent unchanged. */
  body?: unknown
}

type Answer = FakeReply | 'no reply'

/**
 * Mocks the server until the test ends: `answer` returns the reply to each request, at once or later. Returns
 * a live list of the requests.
 */
export function fakeServer(answer: (request: SeenRequest) => Answer | Promise<Answer>): SeenRequest[] {
  const seen: SeenRequest[] = []

  class FakeXhr extends EventTarget {
    status = 0
    response: unknown = ''
    responseType = ''
    timeout = 0
    withCredentials = false
    upload = new EventTarget()
    onload?: () => void
    onerror?: () => void
    private request = {} as SeenRequest
    private replyHeaders: Record<string, string> = {}

    open(method: string, url: string): void {
      const { pathname, searchParams } = new URL(url, 'http://localhost')
      this.request = {
        method,
        path: pathname,
        query: Object.fromEntries(searchParams),
        headers: {},
        body: null,
      }
    }

    setRequestHeader(name: string, value: string): void {
      this.request.headers[name] = value
    }

    getAllResponseHeaders(): string {
      return Object.entries(this.replyHeaders)
        .map(([name, value]) => `${name}: ${value}\r\n`)
        .join('')
    }

    async send(body?: unknown): Promise<void> {
      seen.push(Object.assign(this.request, { body: body ?? null }))
      const reply = await answer(this.request)
      if (reply === 'no reply') return this.onerror?.()

      this.status = reply.status ?? 200
      this.replyHeaders = reply.headers ?? { 'knows-idempotency-key': '1' }
      this.response = typeof reply.body === 'string' ? reply.body : JSON.stringify(reply.body ?? '')
      this.onload?.()
    }
  }

  vi.stubGlobal('XMLHttpRequest', FakeXhr)
  onTestFinished(() => void vi.unstubAllGlobals())
  return seen
}

/** A successful reply. */
export function ok(data?: unknown): FakeReply {
  return { body: { code: 0, msg: '', data } }
}

/** A reply with an error code. */
export function refused(code: number, msg: string): FakeReply {
  return { body: { code, msg } }
}

/** A deferred reply, which the test sends with `give`. */
export function deferredReply<T>(): { reply: Promise<T>; give(reply: T | Promise<T>): void } {
  let give!: (reply: T | Promise<T>) => void
  const reply = new Promise<T>((resolve) => (give = resolve))
  return { reply, give }
}
