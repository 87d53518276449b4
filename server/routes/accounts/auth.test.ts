/*
 * Drives sign-up, login, sessions, suspension and account deletion through a server started by
 * `startServer`, and compares the replies with the rows and files left behind. Most tests act
 * through `guest`, who has no account, or through clients of users made by `user`; `app.inject` is
 * used where the sender's address or cookie matters. The tests move `clock.now` by hand, so limits
 * and expiry times are tested at their exact boundary. Codes that would be sent to a phone are
 * read from `codes`, in the order of sending. Within a test the steps build on each other: marks,
 * reports and orders must exist before the deletion whose effect on them is checked.
 */
import { readdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { DAY_MS, MINUTE_MS } from '#shared/durations'
import { openServer } from '../../app'
import { Database } from '../../db/database'
import { addComment, addContent, addFile, addMark, fileKey } from '../../db/seed/insert'
import { openPrivateChat } from '../../services/chats/chats'
import { deleteAccount } from '../../services/accounts/deletion'
import { endSessions } from '../../services/accounts/sessions'
import { suspendUser } from '../../services/moderation'
import { sendMessage } from '../../services/chats/messages'
import { dismissReport, openReports } from '../../services/reports'
import { hashPassword, sha256 } from '../../services/secrets'
import { KIND, type Kind } from '../../services/content/kinds'
import { redactBuyers } from '../../services/orders/personalData'
import { client, startServer, type TestUser } from '../../testing'

/**
 * The number under test. Where a test needs an unaffected one beside it, it takes 13800000002, and
 * floods use numbers from 13900000000 up, so that they collide with neither.
 */
const PHONE = '13800000001'

test('a new phone number signs up by code, and its token is valid until the logout', async () => {
  const { app, guest, codes } = await startServer()
  await guest.post('/open/auth/sendCode', { phone: PHONE })
  const login = await guest.post('/open/auth/loginByCode', { phone: PHONE, code: codes[0].code })
  expect(login).toMatchObject({
    code: 0,
    data: { phone: PHONE, hasPassword: false, token: expect.any(String) },
  })

  const me = client(app, login.data.token)
  expect(await me.get('/open/mine/userinfo')).toMatchObject({ code: 0, data: { userId: login.data.userId } })
  // Others don't see what a new user views and attends, until the user wants that.
  expect((await guest.get('/open/user/info', { userId: login.data.userId })).data.pianhaokaiguan).toBe(1)
  // The two settings count in opposite directions: 1 hides here above, while 0 hides in
  // `isPublic`.
  expect((await me.get('/open/api/activity/profile')).data.isPublic).toBe(0)
  await me.post('/open/auth/logout')
  // An ended token is answered with status 200 and code 401 in the body, a request without a token
  // with status 401. Clients have to handle both.
  expect(await me.get('/open/mine/userinfo')).toMatchObject({ status: 200, code: 401 })
  expect(await guest.get('/open/mine/userinfo')).toMatchObject({ status: 401 })
})

test('a login code can be used once, within five minutes and five attempts', async () => {
  const { guest, codes, clock } = await startServer()
  const send = () => guest.post('/open/auth/sendCode', { phone: PHONE })
  const enter = (code: string) => guest.post('/open/auth/loginByCode', { phone: PHONE, code })
  // Picks a code that surely differs from the latest one, as a random code could happen to be
  // 000000.
  const wrong = () => (codes.at(-1)!.code === '000000' ? '111111' : '000000')

  await send()
  expect(await enter(codes[0].code)).toMatchObject({ code: 0 })
  expect(await enter(codes[0].code)).toMatchObject({ code: 400 })

  // Without this minute, the second code would be refused by the limit of one a minute, and
  // `codes[1]` would not exist.
  clock.now += MINUTE_MS
  await send()
  // The end is exclusive: a code sent at minute 1 is already refused at minute 6, not only after
  // it.
  clock.now += 5 * MINUTE_MS
  expect(await enter(codes[1].code)).toMatchObject({ code: 400 })

  await send()
  // The five wrong entries use up the attempts, so the right code that follows is refused although
  // it is neither used nor expired.
  for (let i = 0; i < 5; i++) await enter(wrong())
  expect(await enter(codes[2].code)).toMatchObject({ code: 400 })
})

test('a used code works again with the same client id, until it expires', async () => {
  const { guest, codes, clock, context } = await startServer()
  await guest.post('/open/auth/sendCode', { phone: PHONE })
  const [{ code }] = codes
  const wrong = code === '000000' ? '111111' : '000000'
  // The optional `typed` lets the same client id send another code than the right one.
  const enter = async (clientId: string, typed = code) =>
    (await guest.post('/open/auth/loginByCode', { phone: PHONE, code: typed, clientId })).code

  // The order matters: the first entry uses up the code and ties it to 'a'. The second stands for
  // a client that repeats its request, and succeeds; the other ids come too late.
  expect([await enter('a'), await enter('a'), await enter('b'), await enter('')]).toEqual([0, 0, 400, 400])
  // Having used the code doesn't open the login by itself: the same client must still type the
  // right digits.
  expect(await enter('a', wrong)).toBe(400)
  // The repeated login has to lead to the account that the first one created, not to a second one.
  expect(context.db.value('SELECT count(*) FROM users')).toBe(1)
  clock.now += 5 * MINUTE_MS
  expect(await enter('a')).toBe(400)
})

test('a QR login belongs to the first user who confirms it, and may be confirmed again', async () => {
  const { context, user, clock } = await startServer()
  const [me, other] = [user(), user()]
  const times = { created_at: clock.now, expires_at: clock.now + 5 * MINUTE_MS }
  // The codes are stored as hashes of the shown token. The second row is there to prove that a
  // confirmation touches no QR code but its own.
  for (const shown of ['token', 'on another computer'])
    context.db.insert('codes', { purpose: 'qr', target: sha256(shown), ...times })
  const confirm = async (by: typeof me) => (await by.post('/open/auth/qrconfirm?token=token')).code

  // The awaits in the array run one after the other, so `me` is first. The repeat by `me`
  // succeeds, as it would have to after a lost reply, while `other` is told 404.
  expect([await confirm(me), await confirm(other), await confirm(me)]).toEqual([0, 404, 0])
  expect(context.db.column('SELECT user_id FROM codes ORDER BY id')).toEqual([me.id, null])
  // The expiry also holds for the user who has already confirmed: at exactly `expires_at`, the
  // repeat is refused.
  clock.now = times.expires_at
  expect(await confirm(me)).toBe(404)
  endSessions(context, me.id) // as after a password change
  // Ending the sessions removes the row that `me` had confirmed, so that no login can still come
  // of it. The unconfirmed row belongs to nobody and stays.
  expect(context.db.column('SELECT user_id FROM codes')).toEqual([null])
})

test('codes are limited to one a minute and five an hour per number', async () => {
  const { guest, clock } = await startServer()
  const send = (phone: string) => guest.post('/open/auth/sendCode', { phone })

  await send(PHONE)
  expect(await send(PHONE)).toMatchObject({ code: 429 })
  // Four more codes, each a minute after the last, make five within the hour: at minutes 0, 1, 2,
  // 3 and 4.
  for (let i = 0; i < 4; i++) {
    clock.now += MINUTE_MS
    await send(PHONE)
  }
  // At minute 5 the limit of one a minute is met again, so this refusal can only come from the
  // hourly limit.
  clock.now += MINUTE_MS
  expect(await send(PHONE)).toMatchObject({ code: 429 })
})

// The visitor signs in from the hall, the organiser elsewhere but with a cookie. These are the two
// ways in which a number stays known when the hall's network has used up its codes.
test('after 600 codes in an hour, a hall only refuses those who have signed in neither there nor on their device', async () => {
  const { app, codes, clock } = await startServer()
  const [visitor, organiser] = ['13800000002', '13800000003']
  const post = (path: string, payload: object, remoteAddress: string, cookie = '') =>
    app.inject({ method: 'POST', url: `/open/auth/${path}`, payload, remoteAddress, headers: { cookie } })
  const sendCode = async (phone: string, from: string, cookie?: string) =>
    (await post('sendCode', { phone }, from, cookie)).json()
  const signIn = async (phone: string, from: string): Promise<string> => {
    await sendCode(phone, from)
    const { headers } = await post('loginByCode', { phone, code: codes.at(-1)!.code }, from)
    // Keeps only the name and value of the cookie, without attributes such as its path, in the
    // form that a request sends back.
    return String(headers['set-cookie']).split(';')[0]
  }
  // Spreads the requests over the addresses ending in 1, 2 and 3. They share their first four
  // groups, and the limit has to count them together.
  const hall = (phone: number): string => `2001:db8:0:7::${(phone % 3) + 1}` // a line has many addresses
  const cookie = await signIn(organiser, '10.0.0.1')
  await signIn(visitor, hall(0))
  // Lets the minute pass after the first codes of visitor and organiser, or their second requests
  // would be refused for that reason.
  clock.now += MINUTE_MS

  // These are 599 numbers, each new, so no limit per number applies. With the visitor's code they
  // make 600 from the hall; the organiser's came from another address, which gives 601 in all.
  for (let phone = 13_900_000_001; phone < 13_900_000_600; phone++) await sendCode(`${phone}`, hall(phone))
  expect(codes).toHaveLength(601)
  expect(await sendCode(PHONE, hall(1))).toMatchObject({
    code: 429,
    msg: expect.stringContaining('移动数据'),
  })
  // The cookie helps only the number that has signed in with it. Otherwise one signed-in device
  // could request codes for everybody.
  expect(await sendCode(PHONE, hall(1), cookie)).toMatchObject({ code: 429 })
  // The organiser is let through by the cookie, the visitor, who sends none, by the earlier login
  // from the hall.
  expect([await sendCode(organiser, hall(2), cookie), await sendCode(visitor, hall(2))]).toMatchObject([
    { code: 0 },
    { code: 0 },
  ])
  // The fourth group differs, so this is another network with its own count. It also shows that
  // the refusals above did not use up the number's one code a minute.
  expect(await sendCode(PHONE, '2001:db8:0:8::1')).toMatchObject({ code: 0 })
})

test('ten wrong passwords block the login for 15 minutes, also when they are sent at once', async () => {
  const { guest, user, clock } = await startServer()
  // The row holds a hash, as the login compares the typed password with that.
  user({ phone: PHONE, password: await hashPassword('harbour-7') })
  const login = (password: string) => guest.post('/open/auth/login', { phone: PHONE, password })

  // All twelve are sent before the first is answered. If failures were counted only after the slow
  // password check, all of them would pass the limit and get 400.
  const answers = await Promise.all(Array.from({ length: 12 }, () => login('wrong')))
  expect(answers.map((answer) => answer.code).sort()).toEqual([...Array(10).fill(400), 429, 429])
  // Even the right password is refused during the block, so that the reply doesn't tell whether a
  // guess was right.
  expect(await login('harbour-7')).toMatchObject({ code: 429 })
  clock.now += 15 * MINUTE_MS
  expect(await login('harbour-7')).toMatchObject({ code: 0, data: { hasPassword: true } })
})

/**
 * The address from which a test's user has signed in before, as opposed to those from which others
 * try.
 */
const HOME_IP = '10.0.0.1'

test('a flood of wrong logins is refused at once, and delays neither other addresses nor known users', async () => {
  const { app, user } = await startServer()
  const password = await hashPassword('harbour-7')
  // `user` creates the account, and the `&&` then yields the phone number instead of the client
  // that it returns.
  const [known, other] = [PHONE, '13800000002'].map((phone) => user({ phone, password }) && phone)
  // Collects the replies in the order in which they arrive: the phone number for a success, the
  // message for a failure. The checks below count them while the flood is still running.
  const answered: string[] = []
  const login = async (phone: string, remoteAddress: string, typed = 'harbour-7') => {
    const payload = { phone, password: typed }
    const reply = await app.inject({ method: 'POST', url: '/open/auth/login', payload, remoteAddress })
    answered.push(reply.json().code === 0 ? phone : reply.json().msg)
  }
  // This login makes `known` a known user at the address from which the flood will come.
  await login(known, HOME_IP)

  // Not awaited here, so that the next logins meet a server that is busy with these.
  const flood = Array.from({ length: 150 }, (_, i) => login(`${13900000000 + i}`, HOME_IP, 'wrong'))
  // Waits until more than 40 have been turned away for too many logins at a time. From then on the
  // queue is surely full, and a login that gets through has not just come early.
  await expect.poll(() => answered.filter((text) => text.includes('登录的人太多')).length).toBeGreaterThan(40)
  await Promise.all([login(known, HOME_IP), login(other, '10.0.0.2')])
  // Counts the flood's password checks that were answered before the two logins were. The bound of
  // 100 out of 150 shows that those didn't have to wait behind the whole flood.
  expect(answered.filter((text) => text === '手机号或密码错误').length).toBeLessThan(100)
  await Promise.all(flood)
  // One success before the flood and two during it: `known` twice, `other` once.
  expect(answered.filter((text) => [known, other].includes(text))).toHaveLength(3)
})

// The two limits are counted separately, 1000 failures per address and 50 per number. Each case
// varies one side and holds the other fixed.
test.each([
  {
    what: 'one IP address tries many numbers',
    count: 1000,
    phone: (i: number) => `${13900000000 + i}`,
    ip: () => HOME_IP,
  },
  {
    what: 'many IP addresses try one number',
    count: 50,
    phone: () => PHONE,
    ip: (i: number) => `10.0.1.${i}`,
  },
])(
  'brute force, $what: only users who have signed in from their IP address before still can',
  async ({ count, phone, ip }) => {
    const { app, context, user } = await startServer()
    const password = 'harbour-7'
    for (const number of [PHONE, '13800000002'])
      user({ phone: number, password: await hashPassword(password) })
    const login = async (number: string, remoteAddress: string): Promise<number> => {
      const payload = { phone: number, password }
      const reply = await app.inject({ method: 'POST', url: '/open/auth/login', payload, remoteAddress })
      return reply.json().code
    }
    // Records HOME_IP as an address of the first user, on which the last check relies.
    expect(await login(PHONE, HOME_IP)).toBe(0)

    // Failures are written as rows, since a thousand real attempts would each need a password
    // check. They count although their `expires_at` is already reached.
    const failure = { purpose: 'failure', created_at: context.now(), expires_at: context.now() }
    const fail = (i: number): void =>
      void context.db.insert('codes', { ...failure, target: phone(i), ip: ip(i) })
    for (let i = 1; i < count; i++) fail(i)
    // The newcomer shares the fixed side of the case but has no earlier login from there: the
    // second user at HOME_IP, or the first user at an unknown address.
    const newcomer: [string, string] = phone(1) === PHONE ? [PHONE, '10.0.2.1'] : ['13800000002', HOME_IP]
    // One failure below the limit, at 999 or 49, the newcomer still gets in.
    expect(await login(...newcomer)).toBe(0)
    // That success made the newcomer known at this address, which has to be forgotten before the
    // next check. The first condition serves the first case, the second the other; the first
    // user's row for HOME_IP remains.
    context.db.run('DELETE FROM own_addresses WHERE user_id = 2 OR ip = ?', '10.0.2.1')
    fail(count)
    // The failure just added reaches the limit. So the successful login in between has not reset
    // the count.
    expect(await login(...newcomer)).toBe(429)
    expect(await login(PHONE, HOME_IP)).toBe(0)
  },
)

test("wrong guesses and requests from other IP addresses don't block a user's codes", async () => {
  const { app, codes, clock } = await startServer()
  const request = async (path: string, remoteAddress: string, more = {}): Promise<number> => {
    const payload = { phone: PHONE, ...more }
    return (await app.inject({ method: 'POST', url: `/open/auth/${path}`, payload, remoteAddress })).json()
      .code
  }
  await request('sendCode', HOME_IP)
  const { code } = codes[0]
  const wrong = code === '000000' ? '111111' : '000000'
  // Thirty guesses from six addresses, five from each, so that no address makes more than the five
  // attempts that a code allows.
  for (let i = 0; i < 30; i++) await request('loginByCode', `10.0.1.${i % 6}`, { code: wrong })
  expect(await request('loginByCode', '10.0.2.1', { code })).toBe(400) // the right code, after too many wrong ones
  clock.now += MINUTE_MS
  await request('sendCode', '10.0.1.1')
  // The first code still works at the address that had requested it: neither the others' guesses
  // nor the newer code sent at another address's request have made it void.
  expect(await request('loginByCode', HOME_IP, { code })).toBe(0)

  // With the request above, this address has now had five codes sent to the number, its full share
  // of an hour.
  for (let i = 0; i < 4; i++) {
    clock.now += MINUTE_MS
    await request('sendCode', '10.0.1.1')
  }
  clock.now += MINUTE_MS
  // Both ask for the same number at the same time. Only the address that has used up its five is
  // refused, although the number has received six codes by now.
  expect([await request('sendCode', '10.0.1.1'), await request('sendCode', HOME_IP)]).toEqual([429, 0])
})

test('a session ends after 30 days without use', async () => {
  const { user, clock } = await startServer()
  const me = user()
  const isSignedIn = async (): Promise<boolean> => (await me.get('/open/mine/userinfo')).code === 0
  for (let i = 0; i < 3; i++) {
    // Each request renews the session, so it is still valid on day 87. Counted from the login, it
    // would have ended on day 30.
    clock.now += 29 * DAY_MS
    expect(await isSignedIn()).toBe(true)
  }
  // Exactly 30 days after the last use is already too late.
  clock.now += 30 * DAY_MS
  expect(await isSignedIn()).toBe(false)
})

test("deleting an account deletes the pictures it uploaded, except another user's avatar", async () => {
  const { context, user } = await startServer()
  const [anna, ben, cleo] = [user(), user(), user()]
  // Three cases of ownership: Anna's own file that only she uses, Ben's file that she uses as her
  // avatar, and her own file that Cleo uses as an avatar. Only the first may go.
  const cover = addFile(context, anna.id, 'cover.png', Buffer.from('1'))
  const borrowed = addFile(context, ben.id, 'avatar.png', Buffer.from('2'))
  const shared = addFile(context, anna.id, 'face.png', Buffer.from('3'))
  context.db.run('UPDATE users SET cover = ?, avatar = ? WHERE id = ?', cover, borrowed, anna.id)
  context.db.run('UPDATE users SET avatar = ? WHERE id = ?', shared, cleo.id)

  await anna.post('/open/auth/deleteAccount', { keepContent: false })
  // Checks the folder and then the table, since a file without its row, or a row without its file,
  // would be left over if only one of them were cleared.
  expect(readdirSync(context.filesDir).sort()).toEqual([borrowed, shared].sort())
  expect(context.db.column('SELECT key FROM files').sort()).toEqual([borrowed, shared].sort())
})

/** Columns without personal data. `fans`, `follows` and `visitors` only count marks, and refunds follow `suspended_at`. */
const KEPT_COLUMNS = ['id', 'created_at', 'deleted_at', 'suspended_at', 'fans', 'follows', 'visitors']

// The columns are read from the database, not listed here. A column added to `users` later makes
// this test fail until the deletion clears it or KEPT_COLUMNS names it.
test('deleting an account clears every personal column of its row', async () => {
  const { context, user } = await startServer()
  const { db } = context
  const anna = user()
  const columns = db.all<{ name: string; type: string; dflt_value: string | null }>(
    'PRAGMA table_info(users)',
  )
  const personalColumns = columns.filter(({ name }) => !KEPT_COLUMNS.includes(name))
  // The keys carry quotes because `dflt_value` holds the default as SQL text, so an empty JSON
  // list is `'[]'` with its quotes. Such columns get valid JSON, as code that reads the row may
  // parse it.
  const jsonValues = { "'[]'": '["x"]', "'{}'": '{"x":1}' }
  for (const { name, type, dflt_value } of personalColumns) {
    const value = jsonValues[dflt_value as keyof typeof jsonValues] ?? (type === 'TEXT' ? 'x' : 7)
    // A column name can't be a bound parameter. It comes from the table's own schema here.
    db.run(`UPDATE users SET ${name} = ? WHERE id = ?`, value, anna.id)
  }
  const row = () => db.get<Record<string, unknown>>('SELECT * FROM users WHERE id = ?', anna.id)!
  const before = row()
  await anna.postJson('/open/auth/deleteAccount', { keepContent: true })
  const after = row()
  // Compares with the filled row instead of with null, because a cleared column may hold null or
  // its default. The names left in the list are the columns that were forgotten.
  expect(personalColumns.map(({ name }) => name).filter((name) => after[name] === before[name])).toEqual([])
})

test('other requests are answered while an account with a thousand posts is deleted', async () => {
  const { context, user, guest } = await startServer()
  const anna = user()
  for (let i = 0; i < 1000; i++) addContent(context, { kind: KIND.picturePost, user_id: anna.id })

  const remainingPosts: number[] = []
  // Not awaited, so that the requests below run while the deletion does.
  const deletion = anna.post('/open/auth/deleteAccount', { keepContent: false })
  do {
    await guest.get('/open/home/index')
    // Counts the posts left after each answered request. The loop ends at four different counts,
    // or at 0 when the deletion is through. A deletion in one go would show at most 1000 and 0,
    // and fail the check for four.
    remainingPosts.push(context.db.value('SELECT count(*) FROM content WHERE deleted_at IS NULL')!)
  } while (remainingPosts.at(-1) && new Set(remainingPosts).size < 4)
  await deletion
  expect(new Set(remainingPosts).size).toBe(4)
})

test.each([
  { keepContent: false, stays: ['said.png'] },
  { keepContent: true, stays: ['post.png', 'comment.png', 'sticker.png', 'said.png'] },
])(
  'deleting an account with keepContent $keepContent keeps the pictures $stays',
  async ({ keepContent, stays }) => {
    // Each picture is used in a different place. What was said in a private chat belongs to the
    // other person's conversation as well, so it stays in both cases; the draft's own picture and
    // the unused sticker go in both.
    const { context, user } = await startServer()
    const anna = user()
    const add = (name: string) => addFile(context, anna.id, name, Buffer.from(name))
    const post = { kind: KIND.picturePost, user_id: anna.id }
    const content_id = addContent(context, { ...post, imgs: add('post.png') })
    // The draft is deleted even when content is kept. As it also shows the picture of the public
    // post, the deletion must not take that file along with the draft.
    addContent(context, {
      ...post,
      status: 0,
      body: `<img src="${add('draft.png')}"><img src="${fileKey('post.png')}">`,
    })
    addComment(context, { content_id, user_id: anna.id, imgs: add('comment.png') })
    addComment(context, { content_id, user_id: anna.id, imgs: add('sticker.png') })
    const sessionId = openPrivateChat(context, anna.id, user().id)
    sendMessage(context, anna.id, sessionId, { type: 1, content: '', media: add('said.png') })
    // Two of the stickers are also used elsewhere, and have to survive as files when that use
    // stays. Only `unused.png` has no other use.
    for (const name of ['sticker.png', 'said.png', 'unused.png'])
      context.db.insert('stickers', { user_id: anna.id, url: fileKey(name) })
    add('unused.png')

    await anna.postJson('/open/auth/deleteAccount', { keepContent })
    expect(readdirSync(context.filesDir).sort()).toEqual(stays.map(fileKey).sort())
  },
)

test('a deleted account frees its phone number, and its public posts stay under a neutral name', async () => {
  const { context, user, guest } = await startServer()
  const anna = user({ phone: PHONE, nickname: 'Anna' })
  const post = addContent(context, { kind: KIND.picturePost, user_id: anna.id })
  // A draft, which must not stay under the neutral name: the check below finds only the public
  // post.
  addContent(context, { kind: KIND.picturePost, user_id: anna.id, status: 0 })

  // The same token is sent twice. The repeat succeeds although the account is gone, so that a
  // client which missed the first reply isn't told of an error.
  for (const time of ['the first time', 'again, after a lost reply'])
    expect(await anna.postJson('/open/auth/deleteAccount', { keepContent: true }), time).toMatchObject({
      code: 0,
    })
  expect(await anna.get('/open/mine/userinfo')).toMatchObject({ code: 401 })
  expect(context.db.all('SELECT id FROM content WHERE deleted_at IS NULL')).toEqual([{ id: post }])
  expect(context.db.get('SELECT nickname, phone FROM users')).toEqual({ nickname: '已注销用户', phone: null })
  expect(await guest.post('/open/auth/sendCode', { phone: PHONE })).toMatchObject({ code: 0 })
  // An account that was deleted and an id that never existed get different messages, both with
  // code 404.
  for (const [userId, msg] of [
    [anna.id, '该用户已注销'],
    [999, '用户不存在'],
  ])
    expect(await guest.get('/open/user/info', { userId })).toMatchObject({ code: 404, msg })
})

test('a block and a report survive the deletion of an account, and apply to a new one with its number', async () => {
  const { app, context, clock, codes, user, guest } = await startServer()
  const [anna, ben] = [user(), user()]
  const signUp = async (phone = PHONE): Promise<TestUser> => {
    // Sign-ups with the same number need different minutes, because of the limit on codes.
    clock.now += MINUTE_MS
    await guest.post('/open/auth/sendCode', { phone })
    const { data } = await guest.post('/open/auth/loginByCode', { phone, code: codes.at(-1)!.code })
    return { id: data.userId, token: data.token, ...client(app, data.token) }
  }
  // The chat is opened by the service directly, so that a refusal can only come from sending the
  // message.
  const writeTo = async (from: TestUser, to: TestUser) => {
    const sessionId = openPrivateChat(context, from.id, to.id)
    return from.post('/open/chat/send', { sessionId, content: '在吗' })
  }
  const blacklist = async () => (await anna.get('/open/mine/blacklist')).data.list
  const reported = () => openReports(context, '').map(({ userId, address }) => [userId, address])
  // The numbers of closed accounts are kept as hashes, and only as long as a block or a report
  // needs them. This count follows that through the test.
  const storedHashes = () => context.db.value('SELECT count(*) FROM closed_numbers')

  const first = await signUp()
  await anna.post('/open/mine/blacklist/add', { blockedUserId: first.id })
  const post = addContent(context, { kind: KIND.question, user_id: first.id })
  await ben.post('/open/mine/report', { type: 'lord', targetId: post, reason: '诈骗行为' })
  await first.postJson('/open/auth/deleteAccount', { keepContent: false })
  expect(await blacklist()).toMatchObject([{ nickname: '已注销用户' }])
  // The report stays open without an address, as there is no page of the user left to visit.
  expect(reported()).toEqual([[first.id, undefined]])
  expect(JSON.stringify(context.db.all('SELECT * FROM closed_numbers'))).not.toContain(PHONE)

  // These are the controls: another number, a block by Ben of somebody else, and a report about
  // Ben. The next sign-up must leave all of them alone.
  const other = await signUp('13800000002')
  addMark(context, ben.id, 'block', user().id)
  await anna.post('/open/mine/report', { type: 'user', targetId: ben.id, reason: '诈骗行为' })
  const second = await signUp()
  // The expected 1 proves that the report about Ben still pointed to him after the sign-up.
  // Deleting it leaves just the report about the first account.
  expect(context.db.run('DELETE FROM reports WHERE target_id = ?', ben.id)).toBe(1)
  // Only Anna's block is inherited, and only by the account with the same number. Ben had reported
  // the first account without blocking it, so the second may write to him.
  expect([await writeTo(second, anna), await writeTo(second, ben), await writeTo(other, anna)]).toMatchObject(
    [{ code: 460 }, { code: 0 }, { code: 0 }],
  )
  expect(reported()).toEqual([[second.id, `/#/pages/user/user?userId=${second.id}`]])
  expect(openReports(context, '')).toMatchObject([{ inherited: expect.stringContaining(`${first.id}`) }])
  // Anna doesn't learn that the new account belongs to the person whom she has blocked.
  expect(await blacklist()).toMatchObject([{ nickname: '已注销用户', avatar: '' }])
  // The inherited block works in both directions. The replies to Anna speak of a refusal or a
  // missing right, not of her own block, which would give away who the new user is.
  expect(await writeTo(anna, second)).toMatchObject({ msg: '对方已拒收你的消息' })
  expect(await anna.get('/open/mine/card/match', { userId: second.id })).toMatchObject({
    msg: '无权查看该用户',
  })
  const post2 = addContent(context, { kind: KIND.question, user_id: second.id })
  expect(await anna.get('/open/home/detail', { lordid: post2 })).toMatchObject({ msg: '无权查看该内容' })
  expect(await anna.post('/open/user/follow', { targetUserId: second.id })).toMatchObject({
    msg: '无权关注该用户',
  })

  for (const leaver of [second, other])
    await leaver.postJson('/open/auth/deleteAccount', { keepContent: false })
  // Closing the second account must not add another entry to the blacklist. One hash is left, that
  // of the number with a block and a report; nobody had blocked or reported `other`.
  const [entry, ...others] = await blacklist()
  expect([others, storedHashes()]).toEqual([[], 1])
  await anna.post('/open/mine/blacklist/remove', { id: entry.id })
  // The block is gone, but the open report still needs the hash. Only when that is dismissed as
  // well is nothing left to pass on, and the next account with the number starts afresh.
  expect(storedHashes()).toBe(1)
  dismissReport(context, context.db.value('SELECT id FROM reports')!)
  expect(storedHashes()).toBe(0)
  expect(await writeTo(await signUp(), anna)).toMatchObject({ code: 0 })
})

test('an update names a closed account in the blacklist again, instead of the new one that had got its block', async () => {
  const { context, clock, user } = await startServer()
  const { db } = context
  const [anna, ben, cara, first] = [user(), user(), user(), user()]
  for (const { id } of [anna, cara]) addMark(context, id, 'block', first.id)
  // One millisecond later than the other block, which puts Ben first in the list and makes
  // `list[1]` the closed account.
  addMark(context, anna.id, 'block', ben.id, clock.now + 1)
  clock.now += MINUTE_MS
  await first.postJson('/open/auth/deleteAccount', { keepContent: false })
  clock.now += MINUTE_MS
  const second = user({ nickname: '新名字' })
  // Rebuilds the state before the migration: the blocks of the first account point to the second,
  // the view is gone, and the migration counts as not yet run.
  db.run('UPDATE marks SET target_id = ? WHERE target_id = ?', second.id, first.id)
  db.run('DROP VIEW blocks')
  db.run("DELETE FROM migrations WHERE name = '149_blocks.sql'")
  // Opening the same file again runs the migration that is no longer recorded. The server goes on
  // with its own connection, so this one is closed at once.
  new Database(db.value<string>("SELECT file FROM pragma_database_list WHERE name = 'main'")!).close()

  const { list } = (await anna.get('/open/mine/blacklist')).data
  expect(list).toMatchObject([{ nickname: '小舟' }, { nickname: '已注销用户' }])
  const follow = async () => (await second.post('/open/user/follow', { targetUserId: anna.id })).code
  // The entry names the closed account again, but the block still applies to the new one until
  // Anna removes it.
  expect(await follow()).toBe(460)
  await anna.post('/open/mine/blacklist/remove', { id: list[1].id })
  expect([await follow(), (await anna.get('/open/mine/blacklist')).data.total]).toEqual([0, 1])

  // Cara doesn't know who it is, and blocks the new account, too.
  await cara.post('/open/mine/blacklist/add', { blockedUserId: second.id })
  // Blocking the new account gives an entry of its own beside the old one. Were they merged, Cara
  // would learn that both are the same person.
  expect((await cara.get('/open/mine/blacklist')).data.list).toMatchObject([
    { nickname: '新名字', isDeleted: false },
    { nickname: '已注销用户', isDeleted: true },
  ])
})

test.each([false, true])(
  'a suspended user can sign up again after 90 days (deleted: %s)',
  async (isDeleted) => {
    const { context, clock, codes, user, guest } = await startServer()
    const [ben, other] = [PHONE, '13800000002'].map((phone) => user({ phone }))
    for (const { id } of [ben, other]) suspendUser(context, id, '诈骗行为')
    if (isDeleted) await deleteAccount(context, ben.id, false, '')
    const signIn = async (daysLater: number) => {
      // The days add up over the calls: 89, then 1 more, which is the 90th day exactly.
      clock.now += daysLater * DAY_MS
      await guest.post('/open/auth/sendCode', { phone: PHONE })
      return guest.post('/open/auth/loginByCode', { phone: PHONE, code: codes.at(-1)!.code })
    }
    expect(await signIn(89)).toMatchObject({ code: 460, msg: '该账号已停用：诈骗行为' })
    // A higher id means a new account; the suspended one is not opened again.
    expect((await signIn(1)).data.userId).toBeGreaterThan(ben.id)
    // The old suspension stays on record without the number. The other suspended user keeps theirs
    // after the same 90 days, as nobody has signed up with it.
    const suspended = context.db.all("SELECT phone FROM users WHERE suspended = '诈骗行为'")
    // The old account, or the one that was refused.
    expect(suspended).toEqual(expect.arrayContaining([{ phone: null }, { phone: '13800000002' }]))
  },
)

test('after 90 days, the new holder of a phone number inherits no blocks and reports', async () => {
  const { context, clock, codes, user, guest } = await startServer()
  const [anna, ben] = [user(), user({ phone: PHONE })]
  await anna.post('/open/mine/blacklist/add', { blockedUserId: ben.id })
  await anna.post('/open/mine/report', { type: 'user', targetId: ben.id, reason: '诈骗行为' })
  await ben.postJson('/open/auth/deleteAccount', { keepContent: false })
  // The same steps within the 90 days would pass the block and the report on to the new account.
  // At day 90 the link by the number has ended.
  clock.now += 90 * DAY_MS
  await guest.post('/open/auth/sendCode', { phone: PHONE })
  const { data } = await guest.post('/open/auth/loginByCode', { phone: PHONE, code: codes.at(-1)!.code })
  // The block still points to the closed account, so Anna's list is unchanged while the new
  // holder, with the next id, is free of it.
  expect(context.db.all("SELECT target_id FROM marks WHERE kind = 'block'")).toEqual([{ target_id: ben.id }])
  expect([openReports(context, ''), data.userId]).toEqual([[], ben.id + 1])
})

test('the name of a deleted account disappears from the messages of other users', async () => {
  const { context, user } = await startServer()
  const [anna, asked, asks] = [user({ nickname: 'Anna' }), user(), user()]
  for (const friend of [asked, asks]) {
    addMark(context, anna.id, 'follow', friend.id)
    addMark(context, friend.id, 'follow', anna.id)
  }
  // Makes three kinds of text that contain Anna's name: the notice in the group, the card that she
  // sends, and her answer to a card that she received.
  await anna.post('/open/chat/group', { name: '早餐会', memberIds: `${asked.id},${asks.id}` })
  await anna.post('/open/chat/card/send', { targetUserId: asked.id })
  await asks.post('/open/chat/card/send', { targetUserId: anna.id })
  const [card] = (await anna.get('/open/chat/card/received')).data
  await anna.post('/open/chat/card/handle', { cardId: card.id, typeId: 1 })
  const read = async (friend: TestUser) =>
    JSON.stringify([await friend.get('/open/message/system'), await friend.get('/open/chat/sessions')])
  // Makes sure that the name is there before the deletion. Without this, the later check for its
  // absence would also pass on empty lists.
  for (const friend of [asked, asks]) expect(await read(friend)).toMatch(/Anna.*名片.*Anna创建了群聊/)

  await anna.postJson('/open/auth/deleteAccount', { keepContent: true })
  for (const friend of [asked, asks]) {
    expect(await read(friend)).not.toContain('Anna')
    // The notice is rewritten with the neutral name, not removed.
    expect(await read(friend)).toContain('已注销用户创建了群聊')
  }
})

test.each(['the next request', 'the next start'])(
  'a deletion that fails half-way is reported, and completed by %s',
  async (when) => {
    const { context, user } = await startServer()
    const anna = user({ phone: PHONE, nickname: 'Anna', avatar: '/static/img/a.png' })
    const draft = addFile(context, anna.id, 'draft.png', Buffer.from('1'))
    addContent(context, { kind: KIND.picturePost, user_id: anna.id, imgs: draft })
    context.db.insert('stickers', { user_id: anna.id, url: draft })
    // The trigger aborts the deletion when it comes to the stickers, which leaves it begun but
    // unfinished.
    const fault = "CREATE TRIGGER fault BEFORE DELETE ON stickers BEGIN SELECT raise(ABORT, 'broken'); END"
    context.db.run(fault)
    // The failure is logged as an error, which would clutter the test output. The spy is restored
    // even if a check fails.
    const log = vi.spyOn(console, 'error').mockReturnValue()
    onTestFinished(() => log.mockRestore())

    const deleteAccount = async () =>
      (await anna.postJson('/open/auth/deleteAccount', { keepContent: false })).code
    // The second call meets the same fault. It has to report that again, and not take the account
    // for deleted because its row is already cleared.
    expect([await deleteAccount(), await deleteAccount()]).toEqual([500, 500])
    // The personal data is gone although a later step failed, so it isn't rolled back with that
    // step.
    expect(context.db.get('SELECT nickname, phone, avatar FROM users')).toEqual({
      nickname: '已注销用户',
      phone: null,
      avatar: null,
    })

    context.db.run('DROP TRIGGER fault')
    if (when === 'the next request') expect(await deleteAccount()).toBe(0)
    else {
      // A second server on the same data folder stands for a restart. It has to find the
      // unfinished deletion by itself, with no request from the user.
      const { app } = await openServer({ dataDir: dirname(context.filesDir) })
      onTestFinished(() => app.close())
    }
    // `departures` holds the deletions still to be completed. The start may finish them in the
    // background, hence the polling.
    await expect.poll(() => context.db.value('SELECT count(*) FROM departures')).toBe(0)
    expect(context.db.value('SELECT count(*) FROM content WHERE deleted_at IS NULL')).toBe(0)
    expect(readdirSync(context.filesDir)).toEqual([])
  },
)

test('personal data in the orders of a deleted account is removed when the order is over', async () => {
  const { context, clock, user } = await startServer()
  const [seller, buyer] = [user(), user()]
  const person = { name: '林', cardNo: 'E1', phone: PHONE }
  // `days` places the end of the event relative to now. `row` is spread last, so it can replace
  // the status and add a total.
  const add = (kind: string, of: Kind, days: number, row: object = {}) => {
    const end_at = clock.now + days * DAY_MS
    const content_id = addContent(context, { kind: of, user_id: seller.id, end_at })
    const order = { kind, content_id, buyer_id: buyer.id, seller_id: seller.id, status: 'open', qty: 1 }
    const no = String(content_id)
    return context.db.insert('orders', {
      ...order,
      no,
      people: [person],
      contact: person,
      created_at: 1,
      ...row,
    })
  }
  // Over for three different reasons: the event has ended, the sign-up was refunded with no total,
  // or the order is done although its date is still ahead.
  const over = [
    add('ticket', KIND.exhibition, -2),
    add('signup', KIND.activity, 5, { status: 'refunded' }),
    add('product', KIND.visa, 5, { status: 'done' }),
  ]
  const ahead = [add('booth', KIND.exhibition, 3), add('product', KIND.groupTour, 3)]
  // Refunded with a total just now, so the data is still needed for a while. The claimed order is
  // the opposite of the others: its date has passed, but its refund is undecided.
  const owed = add('signup', KIND.activity, 5, { status: 'refunded', total: 100, changed_at: clock.now })
  const claimed = add('product', KIND.groupTour, -3, { status: 'refunding' })
  // Finds the card number E1 in either column, so data left in only one of them is noticed as
  // well.
  const ordersWithPersonalData = () =>
    context.db.column("SELECT id FROM orders WHERE people || contact LIKE '%E1%' ORDER BY id")

  await buyer.postJson('/open/auth/deleteAccount', { keepContent: true })
  expect(ordersWithPersonalData()).toEqual([...ahead, owed, claimed])
  clock.now += 5 * DAY_MS
  redactBuyers(context)
  // On day 5 the events that were 3 days ahead have ended. The refunded order is kept, although
  // its date is reached too.
  expect(ordersWithPersonalData()).toEqual([owed, claimed])
  clock.now += 25 * DAY_MS
  redactBuyers(context)
  // By day 30 after the refund that order is cleared as well, while an undecided refund has no
  // such end.
  expect(ordersWithPersonalData()).toEqual([claimed]) // the seller may still have to pay this refund
  // The name stays in the order, and only the card number and the phone are emptied.
  expect(context.db.column('SELECT people FROM orders WHERE id = ?', over[0])).toEqual([
    JSON.stringify([{ name: '林', cardNo: '', phone: '' }]),
  ])
})

test('buyers with paid orders are notified when the seller deletes the account', async () => {
  const { context, user } = await startServer()
  const [seller, buyer] = [user(), user()]
  const content_id = addContent(context, { kind: KIND.groupTour, user_id: seller.id })
  const order = {
    kind: 'product',
    content_id,
    buyer_id: buyer.id,
    seller_id: seller.id,
    qty: 1,
    created_at: context.now(),
  }
  // The title repeats the status, so the message shows which order it is about. Only the open one,
  // inserted first and so number 1, leads to a message; a finished order has nothing left to
  // refund.
  for (const status of ['open', 'done'])
    context.db.insert('orders', { ...order, title: status, no: status, status })
  await seller.postJson('/open/auth/deleteAccount', { keepContent: false })
  expect((await buyer.get('/open/message/system')).data).toMatchObject([
    {
      content: '《open》的发布者已注销账号，已付款的可随时在订单中申请退款，由平台处理',
      link: '/pages/create/orderinfo?orderId=1',
    },
  ])
})

test.each([
  {
    kind: KIND.exhibition,
    path: '/open/exhibition/book/ticket',
    order: {
      visitors: [{ comname: '一苇', lxrname: '林', lxrphone: PHONE, cardtype: '护照', cardno: 'E1' }],
    },
  },
  {
    kind: KIND.activity,
    path: '/open/api/activity/signup',
    order: { quantity: 1, registrants: [{ name: '林', certType: '护照', certNo: 'E1', phone: PHONE }] },
  },
  {
    kind: KIND.groupTour,
    path: '/open/durad/pro/order/create',
    order: {
      rennum: 1,
      yudingname: '林',
      yudingphone: PHONE,
      chuxingrenList: [{ name: '林', cardtype: '护照', cardno: 'E1', phone: PHONE }],
    },
  },
])('content of a deleted account cannot be ordered at $path', async ({ kind, path, order }) => {
  const { context, user } = await startServer()
  const [seller, me] = [user(), user()]
  // The date is ahead and the content is kept, so neither an ended event nor missing content can
  // be the reason for the refusal.
  const id = addContent(context, { kind, user_id: seller.id, end_at: context.now() + 3 * DAY_MS })
  await seller.postJson('/open/auth/deleteAccount', { keepContent: true })
  // The three routes name the id differently, so it is sent under all three names.
  const reply = await me.postJson(path, { ...order, lordid: id, activityId: id, productid: id })
  expect(reply.msg).toBe('发布者已注销，无法预订')
})
