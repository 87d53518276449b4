/*
 * Writes a small app folder next to the files folder and checks how the server delivers it: cache
 * headers, a 304 for a known etag, HEAD requests and paths that lead outside.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startServer } from '../testing'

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
  // The length is that of "<html>", 6 bytes, although HEAD sends no body.
  expect([head.statusCode, head.body, head.headers['content-length']]).toEqual([200, '', '6'])
  // "%2F" is an encoded slash, so the decoded path points one level above the app folder.
  expect((await app.inject('/..%2Fbaizhou.sqlite')).statusCode).toBe(404)
})
