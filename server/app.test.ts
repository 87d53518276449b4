import { expect, test } from 'vitest'
import { startServer } from './testing'

test('the app learns its filing numbers and that it is up to date', async () => {
  const { guest, context } = await startServer()
  context.db.insert('config', { key: 'app', value: { icpNumber: '沪ICP备1号' } })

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
