/*
 * Runs the password, phone and e-mail changes end to end against a started test server, reading
 * the sent codes from `codes` and the notices from `messages`. Most tests hold a second session or
 * a second account beside the one being changed, to show what a change must end and what it must
 * leave alone. Sessions are probed with userinfo, which answers 0 while the session lives and 401
 * after it has ended.
 */
import { expect, test } from 'vitest'
import { MINUTE_MS } from '#shared/durations'
import { signInByPassword } from '../../services/accounts/accounts'
import { endSessions, startSession } from '../../services/accounts/sessions'
import { hashPassword } from '../../services/secrets'
import { client, startServer } from '../../testing'

const [OLD, NEW, TAKEN] = ['13800000001', '13800000002', '13800000003']

test('a new password ends all other sessions, and the request may be repeated', async () => {
  const { app, context, user, guest, codes } = await startServer()
  const before = await hashPassword('harbour-7')
  // The account on TAKEN gets the same password hash, so the login near the end can show that only
  // one account's password was changed.
  const [me] = [OLD, TAKEN].map((phone) => user({ phone, password: before }))
  const login = (password: string, phone = OLD) => guest.post('/open/auth/login', { phone, password })
  const other = client(app, (await login('harbour-7')).data.token)
  const change = (newPwd: string, code: string) =>
    me.post('/open/mine/password/update-by-code', { newPwd, code })

  await me.post('/open/mine/password/send-code')
  const { target, code } = codes[0]
  expect(target).toBe(OLD)
  // "harbour" has 7 characters, one too few. The correct code is sent with it and still works
  // below, so a password refused for its length doesn't use up the code.
  expect(await change('harbour', code)).toMatchObject({ code: 400, msg: '密码长度不能少于8位' })
  // Picks a guess that differs from the real code even if that happens to be 000000.
  expect(await change('lighthouse-8', code === '000000' ? '111111' : '000000')).toMatchObject({
    msg: '验证码错误',
  })
  expect(await other.get('/open/mine/userinfo')).toMatchObject({ code: 0 })

  // A client that lost the reply may send the same change again: the same code with the same
  // password succeeds twice, but with another password it is refused.
  for (const time of ['the first time', 'again'])
    expect(await change('lighthouse-8', code), time).toMatchObject({ code: 0 })
  expect(await change('somewhere-9', code)).toMatchObject({ code: 400 })
  expect(await other.get('/open/mine/userinfo')).toMatchObject({ code: 401 })
  expect(await me.get('/open/mine/userinfo')).toMatchObject({ code: 0 })
  expect([(await login('harbour-7')).code, (await login('lighthouse-8')).code]).toEqual([400, 0])
  expect((await login('harbour-7', TAKEN)).code).toBe(0)
  // Codes must not be readable in the database, so the whole table is searched for the plain
  // digits.
  expect(JSON.stringify(context.db.all('SELECT * FROM codes'))).not.toContain(code)
})

test.each([
  { column: 'password', value: await hashPassword('lighthouse-8') },
  { column: 'phone', value: NEW },
])('a login that is running while the $column changes is refused', async ({ column, value }) => {
  const { context, user } = await startServer()
  const { id } = user({ phone: OLD, password: await hashPassword('harbour-7') })
  // Deliberately not awaited: the update and the end of all sessions below have to happen before
  // the password check finishes.
  const runningLogin = signInByPassword(context, OLD, 'harbour-7', '10.0.0.1') // still checking the password
  context.db.run(`UPDATE users SET ${column} = ? WHERE id = ?`, value, id)
  endSessions(context, id)

  // The login began with correct data, so it must look at the account again after the slow check.
  // Otherwise it would start a session that outlives endSessions.
  await expect(runningLogin).rejects.toThrow('手机号或密码错误')
  expect(context.db.value('SELECT count(*) FROM tokens')).toBe(0)
})

test.each([
  { what: 'password', number: OLD, sent: { newPwd: 'lighthouse-8' }, path: 'password/update-by-code' },
  { what: 'number', number: NEW, sent: { newPhone: NEW }, path: 'phone/update' },
])(
  'after a change of the $what, wrong guesses from elsewhere still do not lock the user out',
  async (change) => {
    const { context, user, guest, codes } = await startServer()
    // The row for the number sends no new password, so the old one stays valid there.
    const password = change.sent.newPwd ?? 'harbour-7'
    const me = user({ phone: OLD, password: await hashPassword('harbour-7') })
    // This login before the change makes the server remember the device for the old number.
    await guest.post('/open/auth/login', { phone: OLD, password: 'harbour-7' })
    // The first part of the path selects the matching route: "phone/update" leads to
    // "phone/send-code".
    await me.post(`/open/mine/${change.path.split('/')[0]}/send-code`, change.sent)
    await me.post(`/open/mine/${change.path}`, { ...change.sent, code: codes[0].code })

    const at = context.now()
    for (let i = 0; i < 60; i++)
      context.db.insert('codes', {
        purpose: 'failure',
        target: change.number,
        ip: `10.0.1.${i}`,
        created_at: at,
        expires_at: at,
      })
    expect(await guest.post('/open/auth/login', { phone: change.number, password })).toMatchObject({
      code: 0,
    })
  },
)

test('a phone number is changed by a code sent to the new one, unless another account has it', async () => {
  const { app, context, user, guest, codes, messages, clock } = await startServer()
  // The second account exists only to occupy the number TAKEN.
  const [me] = [user({ phone: OLD, bound_email: 'anna@example.com' }), user({ phone: TAKEN })]
  const other = client(app, startSession(context, me.id))
  const send = (newPhone: string) => me.post('/open/mine/phone/send-code', { newPhone })
  const change = (newPhone: string, code: string) => me.post('/open/mine/phone/update', { newPhone, code })

  expect([(await send('12800000001')).code, (await send(OLD)).code]).toEqual([400, 460])
  expect(await send(TAKEN)).toMatchObject({ code: 0 }) // doesn't reveal that the number is taken
  // That the number is taken is told only to someone who has entered the code sent to it.
  expect(await change(TAKEN, codes[0].code)).toMatchObject({
    msg: expect.stringContaining('该手机号已绑定其他账号'),
  })

  await send(NEW)
  // codes[1] went to NEW, so it can't confirm TAKEN: a code is tied to the number it was sent to.
  expect(await change(TAKEN, codes[1].code)).toMatchObject({ code: 400 })
  expect([await other.get('/open/mine/userinfo'), messages]).toMatchObject([{ code: 0 }, []])
  expect([await change(NEW, codes[1].code), await change(NEW, codes[1].code)]).toMatchObject([
    { code: 0 },
    { code: 0 },
  ])
  // Other sessions end, since they may not be the owner's.
  expect(await other.get('/open/mine/userinfo')).toMatchObject({ code: 401 })
  expect(await me.get('/open/mine/userinfo')).toMatchObject({ code: 0 })
  // Notices show 13800000002 with its middle four digits masked, and go to the old number and the
  // bound address, where the owner can still notice a change they didn't make.
  const text = expect.stringContaining('138****0002')
  expect(messages).toEqual([
    { phone: OLD, text },
    { phone: 'anna@example.com', text },
  ])

  clock.now += MINUTE_MS
  await guest.post('/open/auth/sendCode', { phone: NEW })
  // codes[2] is the third code sent, after those for TAKEN and NEW. Logging in with it must lead
  // to the existing account instead of creating one.
  const login = await guest.post('/open/auth/loginByCode', { phone: NEW, code: codes[2].code })
  expect(login.data.userId).toBe(me.id)
})

test.each([
  { card: null, shows: 'wang.wei@example.com' },
  { card: 'card@example.com', shows: 'card@example.com' },
])('after binding an e-mail address, a card with the address $card shows $shows', async ({ card, shows }) => {
  const { user, codes, messages } = await startServer()
  // `email` is the address on the card and `bound_email` the one bound to the account. Without a
  // card address, the card falls back to the bound one.
  const [me, other] = [user({ email: card, bound_email: 'old@example.com' }), user()]
  const email = 'wang.wei@example.com'
  expect(await me.post('/open/mine/email/send-code', { email: 'wang wei@example.com' })).toMatchObject({
    code: 400,
  })
  await me.post('/open/mine/email/send-code', { email })
  const bind = async (code: string) => (await me.post('/open/mine/email/bind', { email, code })).code
  // The elements are evaluated in order, so the wrong code is tried first and must leave the right
  // one usable.
  expect([await bind(codes[0].code === '000000' ? '111111' : '000000'), await bind(codes[0].code)]).toEqual([
    400, 0,
  ])
  expect((await me.get('/open/mine/userinfo')).data).toMatchObject({ email, cardEmail: shows })
  expect(JSON.stringify(await other.get('/open/mine/userinfo'))).not.toContain(email)
  expect(messages).toEqual([{ phone: 'old@example.com', text: expect.stringContaining('已换绑邮箱') }])
})
