import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { type AddressInfo, connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { brotliDecompressSync } from 'node:zlib'
import { expect, onTestFinished, test } from 'vitest'
import type { Operator } from '#shared/operator'
import { prepareApp } from './app'
import { addFile } from './db/seed/insert'
import { settings } from './settings'
import { startServer } from './testing'

/** Names the operator for one test. */
function operate(named: Partial<Operator>): void {
  const { operator } = settings
  settings.operator = { name: '', email: '', icp: '', psb: '', ...named }
  onTestFinished(() => void (settings.operator = operator))
}

test('the app learns its filing numbers and that it is up to date', async () => {
  operate({ icp: '沪ICP备1号' })
  const { guest } = await startServer()

  expect(await guest.get('/open/app/config')).toEqual({
    status: 200,
    code: 0,
    msg: '',
    data: { icpNumber: '沪ICP备1号', psbNumber: '', companyName: '' },
  })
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
    rule: 'a body of a foreign type',
    method: 'POST',
    url: '/open/auth/login',
    type: 'text/csv',
    body: 'a,b',
    status: 200,
    code: 400,
  },
] as const)('$rule is refused with a readable reply', async ({ method, url, status, code, ...sent }) => {
  const { app } = await startServer()
  const reply = await app.inject({
    method,
    url,
    headers: { 'content-type': 'type' in sent ? sent.type : 'application/json' },
    payload: 'body' in sent ? sent.body : undefined,
  })

  expect(reply.statusCode).toBe(status)
  expect(reply.json()).toMatchObject({ code, msg: expect.stringMatching(/\p{Script=Han}/u) })
})

test('who asks before the database is open gets his answer afterwards', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'baizhou-'))
  const { app, context, open } = await prepareApp({ dataDir })
  onTestFinished(async () => {
    await app.close()
    rmSync(dataDir, { recursive: true })
  })
  const asked = app.inject('/open/app/version/check?versionCode=1')
  await app.ready()
  expect(readdirSync(dataDir)).toEqual([])

  await open(async () => {
    await setImmediate()
    const value = { versionCode: 2, downloadUrl: '/updates/2.wgt' }
    context.db.insert('config', { key: 'version', value })
  })
  expect((await asked).json().data).toMatchObject({ versionCode: 2 })
})

test('an app from another origin may send its login and read the answer, also a refusal', async () => {
  settings.appOrigin = 'https://app.example'
  onTestFinished(() => void (settings.appOrigin = ''))
  const { app } = await startServer()
  const url = '/open/mine/userinfo'

  const asked = await app.inject({ method: 'OPTIONS', url })
  expect([asked.statusCode, asked.headers['access-control-allow-headers']]).toEqual([
    204,
    'authorization, content-type, idempotency-key',
  ])
  const refused = await app.inject(url)
  expect([refused.statusCode, refused.headers['access-control-allow-origin']]).toEqual([
    401,
    'https://app.example',
  ])
})

test('nothing that is stored here runs, nor does the app stand in the page of another site', async () => {
  const { app, context, user } = await startServer()
  const key = addFile(context, user().id, 'a.png', Buffer.from('1'))
  for (const url of ['/open/app/config', `/files/${key}`])
    expect((await app.inject(url)).headers).toMatchObject({
      'x-content-type-options': 'nosniff',
      'referrer-policy': 'same-origin',
      'content-security-policy': expect.stringMatching(/^default-src 'none';.* frame-ancestors 'self'$/),
    })
  expect((await app.inject('/')).headers['content-security-policy']).toBe("frame-ancestors 'self'")
})

test('a long reply travels compressed, a short one as it is', async () => {
  operate({})
  const { app } = await startServer()
  const icp = '沪'.repeat(1000)
  const ask = () => app.inject({ url: '/open/app/config', headers: { 'accept-encoding': 'gzip, br' } })
  expect((await ask()).json().code).toBe(0)

  settings.operator.icp = icp
  const reply = await ask()
  expect(reply.headers['content-encoding']).toBe('br')
  expect(JSON.parse(brotliDecompressSync(reply.rawPayload).toString()).data.icpNumber).toBe(icp)
})

test('a request that is never finished does not keep its connection', async () => {
  const { app } = await startServer()
  await app.listen({ port: 0 })
  app.server.timeout /= 300 // nobody waits for a minute here
  const socket = connect((app.server.address() as AddressInfo).port)
  socket.on('error', () => {}).resume()
  socket.write(
    'POST /open/auth/login HTTP/1.1\r\nhost: a\r\ncontent-type: application/json\r\ncontent-length: 9\r\n\r\n{',
  )

  await new Promise((resolve) => socket.on('close', resolve))
})
