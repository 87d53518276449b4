import { onTestFinished, vi } from 'vitest'

export interface SeenRequest {
  method: string
  /** Without the host and the query. */
  path: string
  query: Record<string, string>
  /** Names as they were sent. */
  headers: Record<string, string>
  body: any
}

export interface FakeReply {
  status?: number
  headers?: Record<string, string>
  /** Sent as JSON unless it is a text. */
  body?: unknown
}

type Answer = FakeReply | 'no reply'

/**
 * Stands in for the network until the test ends: every request goes to `answer`, which may take its time.
 * Returns the requests seen so far.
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
      this.replyHeaders = reply.headers ?? {}
      this.response = typeof reply.body === 'string' ? reply.body : JSON.stringify(reply.body ?? '')
      this.onload?.()
    }
  }

  vi.stubGlobal('XMLHttpRequest', FakeXhr)
  onTestFinished(() => void vi.unstubAllGlobals())
  return seen
}

/** The reply of a call that succeeded. */
export function ok(data?: unknown): FakeReply {
  return { body: { code: 0, msg: '', data } }
}

/** The reply of a call that the server refused. */
export function refused(code: number, msg: string): FakeReply {
  return { body: { code, msg } }
}

/** A reply that waits until the test gives it. */
export function held<T>(): { reply: Promise<T>; give(reply: T): void } {
  let give!: (reply: T) => void
  const reply = new Promise<T>((resolve) => (give = resolve))
  return { reply, give }
}
