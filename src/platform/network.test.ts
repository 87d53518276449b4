/*
 * Checks requests, uploads and downloads without a server, by putting a fake in place of
 * `XMLHttpRequest`. A test starts a transfer, picks up the newest fake from `FakeXhr.last`, and
 * calls its handlers as the browser would. What the transfer sent is read from the fake, and its
 * outcome from the returned promise.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { MINUTE_MS } from '#shared/durations'
import { PlatformError } from './errors'
import * as files from './files'
import * as network from './network'

/** Replaces `XMLHttpRequest`; each test plays the server. */
class FakeXhr {
  /**
   * The newest instance, so read it only after the transfer under test has created its own.
   */
  static last: FakeXhr
  upload: { onprogress?: (event: object) => void } = {}
  status = 0
  response: unknown = ''
  url = ''
  body: unknown
  onload?: () => void
  onprogress?: (event: object) => void
  onerror?: () => void
  timeout = 0
  ontimeout?: () => void
  onabort?: () => void

  constructor() {
    FakeXhr.last = this
  }
  open(_method: string, url: string): void {
    this.url = url
  }
  setRequestHeader(name: string): void {
    if (name.includes(' ')) throw new DOMException('bad name', 'SyntaxError')
  }
  /**
   * The capital letter and the second ": " are deliberate: names are expected in lower case, and a
   * value must be cut at the first colon only.
   */
  getAllResponseHeaders = () => 'Authorization: fresh\r\nx-a: b: c\r\n'
  send(body: unknown): void {
    this.body = body
    // Like the real `timeout`, this limits the whole transfer and isn't extended by progress.
    if (this.timeout) setTimeout(() => this.ontimeout?.(), this.timeout)
  }
  abort(): void {
    this.onabort?.()
  }
  respond(status: number, response: unknown): void {
    // Set before `onload` runs, since the handler reads both.
    Object.assign(this, { status, response })
    this.onload?.()
  }
}

beforeEach(() => {
  FakeXhr.last = new FakeXhr()
  vi.stubGlobal('XMLHttpRequest', FakeXhr)
})
afterEach(() => vi.unstubAllGlobals())

// Only text that parses as an object or array is converted. A bare `0` stays a string, and broken
// JSON comes back as it was.
test.each([
  { body: '{"code":0}', data: { code: 0 } },
  { body: ' [1]', data: [1] },
  { body: '0', data: '0' },
  { body: '<!DOCTYPE html>', data: '<!DOCTYPE html>' },
  { body: '{broken', data: '{broken' },
])('parses the body $body as $data, whatever the status', async ({ body, data }) => {
  const reply = network.request({ url: '/' })
  FakeXhr.last.respond(500, body)
  expect(await reply).toEqual({ status: 500, data, headers: { authorization: 'fresh', 'x-a': 'b: c' } })
})

test('sends fields in the query or as a form: null as an empty value, undefined not at all', () => {
  // The array is sent as JSON, so `[1]` becomes `%5B1%5D` once encoded.
  const data = { a: null, b: undefined, c: false, d: [1], e: '展' }
  const sent = 'a=&c=false&d=%5B1%5D&e=%E5%B1%95'

  void network.request({ url: '/x?p=1', data })
  expect(FakeXhr.last.url).toBe(`/x?p=1&${sent}`)

  void network.request({ url: '/x', method: 'POST', data })
  expect(String(FakeXhr.last.body)).toBe(sent)
})

test('an upload puts its fields before the file', async () => {
  const path = await files.save(new Blob(['picture'], { type: 'image/png' }), 'a.png')
  const reply = network.upload({ url: '/', path, fields: { key: 'k', policy: 'p' } })
  await vi.waitFor(() => expect(FakeXhr.last.body).toBeInstanceOf(FormData))

  // `FormData` keeps the order in which entries were added, so the keys show the order of sending.
  expect([...(FakeXhr.last.body as FormData).keys()]).toEqual(['key', 'policy', 'file'])
  FakeXhr.last.respond(204, '0')
  expect(await reply).toMatchObject({ status: 204, data: '0' })
})

test.each(['upload', 'download'] as const)(
  'a running %s may take an hour while it makes progress, and times out when it stalls',
  async (operation) => {
    // Comes before the transfer starts, so that its timers are fake as well.
    vi.useFakeTimers()
    const path = await files.save(new Blob(['video']), 'a.mp4')
    const onFail = vi.fn()
    const { last } = FakeXhr
    network[operation]({ url: '/', path }).catch((error: PlatformError) => onFail(error.errMsg))
    // The transfer may create its request later than the call, so wait until `last` is a different
    // instance.
    await vi.waitFor(() => expect(FakeXhr.last).not.toBe(last))
    const xhr = FakeXhr.last
    // 80 steps of 45 s make 3600 s, an hour in which no pause exceeds 45 s.
    for (let loaded = 1; loaded <= 80; loaded++) {
      const progress = { loaded, total: 100 }
      if (operation === 'upload') xhr.upload.onprogress!(progress)
      else xhr.onprogress!(progress)
      await vi.advanceTimersByTimeAsync(45_000)
    }
    expect(onFail).not.toHaveBeenCalled()

    // The last progress was already 45 s ago, so the silence now lasts 105 s.
    await vi.advanceTimersByTimeAsync(MINUTE_MS)
    expect(onFail).toHaveBeenCalledExactlyOnceWith(`${operation}:fail timeout`)
    vi.useRealTimers()
  },
)

test.each([
  { status: 200, percents: [100] },
  { status: 404, percents: [] },
])('a download with status $status reports the percentages $percents', ({ status, percents }) => {
  const onProgress = vi.fn()
  void network.download({ url: '/', onProgress })
  // Set before the progress event, as a status arrives ahead of the body. With 404 the bytes
  // belong to an error reply and must not count as progress.
  FakeXhr.last.status = status
  FakeXhr.last.onprogress?.({ loaded: 9, total: 9 })
  expect(onProgress.mock.calls.map(([{ percent }]) => percent)).toEqual(percents)
})

test.each([
  { reason: 'no reply', trigger: () => FakeXhr.last.onerror?.() },
  { reason: 'timeout', trigger: () => FakeXhr.last.ontimeout?.() },
  { reason: 'abort', trigger: (transfer: network.Transfer<unknown>) => transfer.abort() },
  { reason: 'invalid request', trigger: () => {}, headers: { 'a b': 'c' } },
])('without a reply it fails with "$reason" and no `code`', async ({ reason, trigger, headers }) => {
  const transfer = network.download({ url: '/', headers })
  trigger(transfer)
  // Turns the rejection into a value; a transfer that succeeded would fail the `PlatformError`
  // check below.
  const error = await transfer.catch((failure: PlatformError) => failure)
  expect(error).toBeInstanceOf(PlatformError)
  expect(error).toMatchObject({ errMsg: `download:fail ${reason}` })
  expect(error).not.toHaveProperty('code')
})
