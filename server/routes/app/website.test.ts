/*
 * Tests how the app's own files are delivered: caching, revalidation, compression and ranges. Each
 * test writes its files into an "app" folder beside the files folder of a fresh server, then reads
 * status, headers and body of injected requests.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { startServer } from '../../testing'

test('only files of the app folder are served, and only hashed ones are cached as immutable', async () => {
  const { app, context } = await startServer()
  const folder = join(context.filesDir, '../app')
  mkdirSync(join(folder, 'assets'), { recursive: true })
  writeFileSync(join(folder, 'index.html'), '<html>')
  writeFileSync(join(folder, 'assets/main-1a2b.js'), '1')

  const page = await app.inject('/')
  expect([page.body, page.headers['cache-control']]).toEqual(['<html>', 'no-cache'])
  const again = await app.inject({ url: '/', headers: { 'if-none-match': String(page.headers.etag) } })
  expect(again.statusCode).toBe(304)
  expect((await app.inject('/assets/main-1a2b.js')).headers['cache-control']).toContain('immutable')
  const head = await app.inject({ method: 'HEAD', url: '/' })
  // HEAD reports the length of "<html>", 6 bytes, but sends no body.
  expect([head.statusCode, head.body, head.headers['content-length']]).toEqual([200, '', '6'])
  expect((await app.inject('/..%2Fbaizhou.sqlite')).statusCode).toBe(404)
})

test('texts are compressed if the client accepts it, also after a change, but not for range requests', async () => {
  const { app, context } = await startServer()
  const folder = join(context.filesDir, '../app')
  mkdirSync(folder, { recursive: true })
  const file = join(folder, 'index.html')
  const request = (headers: Record<string, string>) => app.inject({ url: '/', headers })
  writeFileSync(file, 'one '.repeat(1000))

  // "br;q=0" refuses Brotli, which leaves gzip as the expected encoding.
  const compressed = await request({ 'accept-encoding': 'gzip, deflate, br;q=0' })
  expect(gunzipSync(compressed.rawPayload).toString()).toBe('one '.repeat(1000))
  expect([compressed.headers['content-encoding'], compressed.headers.vary]).toEqual([
    'gzip',
    'accept-encoding',
  ])
  const cachedHeaders = { 'accept-encoding': 'gzip', 'if-none-match': String(compressed.headers.etag) }
  expect((await request(cachedHeaders)).statusCode).toBe(304)

  // The client still sends the etag of the old text, so neither a 304 nor an earlier compressed
  // copy may be the answer.
  writeFileSync(file, 'two '.repeat(999))
  expect(gunzipSync((await request(cachedHeaders)).rawPayload).toString()).toBe('two '.repeat(999))

  // Both ends of a range count, so 0-2 means three bytes, taken from the plain text and not from
  // gzip data.
  const rangeHeaders = { 'accept-encoding': 'gzip', range: 'bytes=0-2' }
  expect((await request(rangeHeaders)).body).toBe('two')
  // The etag belongs to the text before the change, so If-Range fails and the whole file comes
  // back with 200: 999 times 4 bytes, uncompressed.
  const rest = await request({ ...rangeHeaders, 'if-range': String(compressed.headers.etag) })
  expect([rest.statusCode, rest.body.length]).toEqual([200, 3996])
})
