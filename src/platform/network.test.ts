import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { MINUTE_MS } from '#shared/durations'
import { PlatformError } from './errors'
import * as files from './files'
import * as network from './network'

/** Stands for the browser's exchange; each test plays the server's part. */
class FakeExchange {
  static last: FakeExchange
  upload: { onprogress?: (event: object) => void } = {}
  status = 0
  response: unknown = ''
  url = ''
  body: unknown
  onload?: () => void
  onprogress?: (event: object) => void
  onerror?: () => void
  ontimeout?: () => void
  onabort?: () => void

  constructor() {
    FakeExchange.last = this
  }
  open(_method: string, url: string): void {
    this.url = url
  }
  setRequestHeader(name: string): void {
    if (name.includes(' ')) throw new DOMException('bad name', 'SyntaxError')
  }
  getAllResponseHeaders = () => 'Authorization: fresh\r\nx-a: b: c\r\n'
  send(body: unknown): void {
    this.body = body
  }
  abort(): void {
    this.onabort?.()
  }
  answer(status: number, response: unknown): void {
    Object.assign(this, { status, response })
    this.onload?.()
  }
}

beforeEach(() => vi.stubGlobal('XMLHttpRequest', FakeExchange))
afterEach(() => vi.unstubAllGlobals())

test.each([
  { body: '{"code":0}', data: { code: 0 } },
  { body: ' [1]', data: [1] },
  { body: '0', data: '0' },
  { body: '<!DOCTYPE html>', data: '<!DOCTYPE html>' },
  { body: '{broken', data: '{broken' },
])('the body $body reads as $data, whatever the status', async ({ body, data }) => {
  const reply = network.request({ url: '/' })
  FakeExchange.last.answer(500, body)
  expect(await reply).toEqual({ status: 500, data, headers: { authorization: 'fresh', 'x-a': 'b: c' } })
})

test('fields travel in the query or as a form; null stays, absent ones do not', () => {
  const data = { a: null, b: undefined, c: false, d: [1], e: '展' }
  const sent = 'a=&c=false&d=%5B1%5D&e=%E5%B1%95'

  void network.request({ url: '/x?p=1', data })
  expect(FakeExchange.last.url).toBe(`/x?p=1&${sent}`)

  void network.request({ url: '/x', method: 'POST', data })
  expect(String(FakeExchange.last.body)).toBe(sent)
})

test('an upload puts its fields before the file', async () => {
  const path = await files.save(new Blob(['picture'], { type: 'image/png' }), 'a.png')
  const reply = network.upload({ url: '/', path, fields: { key: 'k', policy: 'p' } })
  await vi.waitFor(() => expect(FakeExchange.last.body).toBeInstanceOf(FormData))

  expect([...(FakeExchange.last.body as FormData).keys()]).toEqual(['key', 'policy', 'file'])
  FakeExchange.last.answer(204, '0')
  expect(await reply).toMatchObject({ status: 204, data: '0' })
})

test('an upload may take an hour as long as it advances, and fails when it stands still', async () => {
  vi.useFakeTimers()
  const path = await files.save(new Blob(['film']), 'a.mp4')
  const ends = vi.fn()
  void network
    .upload({ url: '/', path, timeout: MINUTE_MS })
    .catch((error: PlatformError) => ends(error.errMsg))
  await vi.waitFor(() => expect(FakeExchange.last.body).toBeInstanceOf(FormData))
  for (let loaded = 1; loaded <= 80; loaded++) {
    FakeExchange.last.upload.onprogress!({ loaded, total: 100 })
    await vi.advanceTimersByTimeAsync(45_000)
  }
  expect(ends).not.toHaveBeenCalled()

  await vi.advanceTimersByTimeAsync(MINUTE_MS)
  expect(ends).toHaveBeenCalledExactlyOnceWith('upload:fail timeout')
  vi.useRealTimers()
})

test.each([
  { status: 200, told: [100] },
  { status: 404, told: [] },
])('a download with $status has come to $told percent', ({ status, told }) => {
  const onProgress = vi.fn()
  void network.download({ url: '/', onProgress })
  FakeExchange.last.status = status
  FakeExchange.last.onprogress?.({ loaded: 9, total: 9 })
  expect(onProgress.mock.calls.map(([{ percent }]) => percent)).toEqual(told)
})

test.each([
  { reason: 'no reply', happen: () => FakeExchange.last.onerror?.() },
  { reason: 'timeout', happen: () => FakeExchange.last.ontimeout?.() },
  { reason: 'abort', happen: (transfer: network.Transfer<unknown>) => transfer.abort() },
  { reason: 'invalid request', happen: () => {}, headers: { 'a b': 'c' } },
])('without an answer it fails with "$reason" and no `code`', async ({ reason, happen, headers }) => {
  const transfer = network.download({ url: '/', headers })
  happen(transfer)
  const error = await transfer.catch((failure: PlatformError) => failure)
  expect(error).toBeInstanceOf(PlatformError)
  expect(error).toMatchObject({ errMsg: `download:fail ${reason}` })
  expect(error).not.toHaveProperty('code')
})
