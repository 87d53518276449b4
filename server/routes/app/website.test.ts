import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { startServer } from '../../testing'

test('the app is served from its folder alone, and only hashed files are kept for good', async () => {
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
  expect([head.statusCode, head.body, head.headers['content-length']]).toEqual([200, '', '6'])
  expect((await app.inject('/..%2Fbaizhou.sqlite')).statusCode).toBe(404)
})

test('texts travel compressed to those who read that, also after a change; a part is one of the text itself', async () => {
  const { app, context } = await startServer()
  const folder = join(context.filesDir, '../app')
  mkdirSync(folder, { recursive: true })
  const file = join(folder, 'index.html')
  const ask = (headers: Record<string, string>) => app.inject({ url: '/', headers })
  writeFileSync(file, 'one '.repeat(1000))

  const short = await ask({ 'accept-encoding': 'gzip, deflate, br;q=0' })
  expect(gunzipSync(short.rawPayload).toString()).toBe('one '.repeat(1000))
  expect([short.headers['content-encoding'], short.headers.vary]).toEqual(['gzip', 'accept-encoding'])
  const known = { 'accept-encoding': 'gzip', 'if-none-match': String(short.headers.etag) }
  expect((await ask(known)).statusCode).toBe(304)

  writeFileSync(file, 'two '.repeat(999))
  expect(gunzipSync((await ask(known)).rawPayload).toString()).toBe('two '.repeat(999))

  const part = { 'accept-encoding': 'gzip', range: 'bytes=0-2' }
  expect((await ask(part)).body).toBe('two')
  const rest = await ask({ ...part, 'if-range': String(short.headers.etag) })
  expect([rest.statusCode, rest.body.length]).toEqual([200, 3996])
})
