/*
 * Tests the assembled server: its hooks, headers, error replies and start. Requests go through
 * `app.inject`, without a network, except in the timeout test, which needs a real socket.
 * `settings` is shared by the tests here, so a test that changes it restores it with
 * `onTestFinished`. `appOrigin` has to be set before `startServer`, which decides then whether to
 * add the CORS hook; the operator's data is read on each config request and can change later.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { type AddressInfo, connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { brotliDecompressSync } from 'node:zlib'
import { expect, onTestFinished, test } from 'vitest'
import type { Operator } from '#shared/operator'
import { prepareServer } from './app'
import { addFile } from './db/seed/insert'
import { settings } from './settings'
import { startServer } from './testing'

/**
 * Swaps in a new object instead of changing the current one, so the old one can be put back
 * untouched. Fields that aren't named are empty.
 */
function setOperator(named: Partial<Operator>): void {
  const { operator } = settings
  settings.operator = { name: '', email: '', icp: '', psb: '', ...named }
  onTestFinished(() => void (settings.operator = operator))
}

test('the app gets its filing numbers, and no update when it is up to date', async () => {
  setOperator({ icp: '沪ICP备1号' })
  const { guest } = await startServer()

  expect(await guest.get('/open/app/config')).toEqual({
    status: 200,
    code: 0,
    msg: '',
    data: { icpNumber: '沪ICP备1号', psbNumber: '', companyName: '' },
  })
  // There is no `data` here: the handler's result is undefined, and JSON leaves such a field out.
  expect(await guest.get('/open/app/version/check', { versionCode: 1250 })).toEqual({
    status: 200,
    code: 0,
    msg: '',
  })
})

test.each([
  { rule: 'an unknown path', method: 'GET', url: '/open/nothing', status: 404, code: 404 },
  { rule: 'broken JSON', method: 'POST', url: '/open/auth/login', body: '{"phone"', status: 200, code: 400 },
  {
    rule: 'a body of an unknown type',
    method: 'POST',
    url: '/open/auth/login',
    type: 'text/csv',
    body: 'a,b',
    status: 200,
    code: 400,
  },
] as const)(
  '$rule gets an error reply with a Chinese message',
  async ({ method, url, status, code, ...sent }) => {
    // An unknown path is a real HTTP 404, while a malformed request gets status 200 with the error
    // code in the body.
    const { app } = await startServer()
    const reply = await app.inject({
      method,
      url,
      headers: { 'content-type': 'type' in sent ? sent.type : 'application/json' },
      payload: 'body' in sent ? sent.body : undefined,
    })

    expect(reply.statusCode).toBe(status)
    expect(reply.json()).toMatchObject({ code, msg: expect.stringMatching(/\p{Script=Han}/u) })
  },
)

test('a request before the database is open waits until it is', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'baizhou-'))
  const { app, context, open } = await prepareServer({ dataDir })
  onTestFinished(async () => {
    // Closing comes first, because it closes the database file inside the folder.
    await app.close()
    rmSync(dataDir, { recursive: true })
  })
  // The `onRequest` hook holds this request until `open` calls `markReady`. The folder is still
  // empty after `app.ready()`, so preparing the server has not touched it.
  const pending = app.inject('/open/app/version/check?versionCode=1')
  await app.ready()
  expect(readdirSync(dataDir)).toEqual([])

  await open(async () => {
    // Gives the event loop a turn before the row exists. A request let through too early would be
    // answered without version 2.
    await setImmediate()
    const value = { versionCode: 2, downloadUrl: '/updates/2.wgt' }
    context.db.insert('config', { key: 'version', value })
  })
  expect((await pending).json().data).toMatchObject({ versionCode: 2 })
})

test('CORS: an app from another origin may send its login and read all replies, also refusals', async () => {
  settings.appOrigin = 'https://app.example'
  onTestFinished(() => void (settings.appOrigin = ''))
  const { app } = await startServer()
  const url = '/open/mine/userinfo'

  // The CORS hook answers OPTIONS itself, so the preflight needs no login although the path does.
  const preflight = await app.inject({ method: 'OPTIONS', url })
  expect([preflight.statusCode, preflight.headers['access-control-allow-headers']]).toEqual([
    204,
    'authorization, content-type, idempotency-key',
  ])
  // The origin header is set before the login is checked. Without it on the 401, the browser would
  // hide the refusal from the app.
  const refused = await app.inject(url)
  expect([refused.statusCode, refused.headers['access-control-allow-origin']]).toEqual([
    401,
    'https://app.example',
  ])
})

test('stored content runs no scripts, and other sites cannot embed the app', async () => {
  const { app, context, user } = await startServer()
  const key = addFile(context, user().id, 'a.png', Buffer.from('1'))
  for (const url of ['/open/app/config', `/files/${key}`])
    expect((await app.inject(url)).headers).toMatchObject({
      'x-content-type-options': 'nosniff',
      'referrer-policy': 'same-origin',
      'content-security-policy': expect.stringMatching(/^default-src 'none';.* frame-ancestors 'self'$/),
    })
  // The app's page gets no `default-src`, which would block its own scripts. `appOrigin` is empty
  // here, so only 'self' remains.
  expect((await app.inject('/')).headers['content-security-policy']).toBe("frame-ancestors 'self'")
})

test('browsers store no replies of the API, and a logout clears those of earlier versions', async () => {
  const { app, context, user } = await startServer()
  const key = addFile(context, user().id, 'a.png', Buffer.from('1'))
  const headersOf = async (method: 'GET' | 'POST', url: string) => (await app.inject({ method, url })).headers
  // A success, a refusal for lack of a login, and an unknown path: errors must carry the header
  // too.
  for (const url of ['/open/app/config', '/open/mine/userinfo', '/open/nothing'])
    expect(await headersOf('GET', url)).toMatchObject({ 'cache-control': 'no-store' })
  expect((await headersOf('GET', `/files/${key}`))['cache-control']).toContain('immutable')
  for (const url of ['/open/auth/logout', '/open/auth/logout/late'])
    expect(await headersOf('POST', url)).toMatchObject({ 'clear-site-data': '"cache"' })
})

test('only long replies are compressed', async () => {
  setOperator({})
  const { app } = await startServer()
  const icp = '沪'.repeat(1000)
  const loadConfig = () => app.inject({ url: '/open/app/config', headers: { 'accept-encoding': 'gzip, br' } })
  // `inject` doesn't decompress, so `json()` would fail here if the short reply were compressed.
  expect((await loadConfig()).json().code).toBe(0)

  // Changes the object made by `setOperator`, which is dropped after the test. The text takes 3000
  // bytes in UTF-8.
  settings.operator.icp = icp
  const reply = await loadConfig()
  expect(reply.headers['content-encoding']).toBe('br')
  expect(JSON.parse(brotliDecompressSync(reply.rawPayload).toString()).data.icpNumber).toBe(icp)
})

test('an unfinished request is disconnected after a timeout', async () => {
  const { app } = await startServer()
  await app.listen({ port: 0 })
  // 60,000 ms become 200 ms. Node reads this value when a connection arrives, so it must change
  // before `connect`.
  app.server.timeout /= 300 // the test doesn't wait for a minute
  const socket = connect((app.server.address() as AddressInfo).port)
  // A reset would otherwise be thrown as an unhandled error, and unread data could hold back the
  // `close` event.
  socket.on('error', () => {}).resume()
  // Announces a body of 9 bytes but sends one, so the server keeps waiting for the rest.
  socket.write(
    'POST /open/auth/login HTTP/1.1\r\nhost: a\r\ncontent-type: application/json\r\ncontent-length: 9\r\n\r\n{',
  )

  await new Promise((resolve) => socket.on('close', resolve))
})
