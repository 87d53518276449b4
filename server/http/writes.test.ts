/*
 * Sends writes at once, repeatedly, after an undo, too often or too late, and checks both the
 * answers and the rows that they leave. Each test gets a server of its own from `startWithPost`,
 * with an author and one post, and mostly counts rows by SQL, because an answer alone can't tell a
 * stored write from a replayed one. A `clientId` in a form marks one submission of one user: a
 * repetition gets the first answer while its result still stands. Several forms contain fixed ids
 * that count from 1, so rows must be inserted in the expected order.
 */
import { request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { addContent, addFile, fileKey } from '../db/seed/insert'
import { DAY_MS, MINUTE_MS } from '#shared/durations'
import { VERIFICATION } from '#shared/states'
import type { Context } from '../context'
import { reviewApplication } from '../services/accounts/verificationReview'
import { KIND } from '../services/content/kinds'
import { startServer, type TestUser } from '../testing'

/**
 * `made` is the `data` of the first answer. Its shape depends on the endpoint: an object such as
 * `{ orderId }` for an order, but the bare id for a ticket or a sticker.
 */
type Undo = (parties: { context: Context; me: TestUser; author: TestUser }, made: any) => unknown

/**
 * The post is the first content row, so forms can name it as `lordid: 1` or `targetId: 1` before
 * the server has started.
 */
async function startWithPost() {
  const server = await startServer()
  const author = server.user()
  // The sticker forms refer to this file by `fileKey('tea.png')`. It belongs to the author, not to
  // the user who adds the sticker.
  addFile(server.context, author.id, 'tea.png', Buffer.from(''))
  const lordid = addContent(server.context, { kind: KIND.picturePost, user_id: author.id })
  return { ...server, author, lordid }
}

test.each([
  { table: 'comments', url: '/open/interaction/review/add', form: { content: '你好', lordid: 1 } },
  { table: 'stickers', url: '/open/mine/sticker/add', form: { url: fileKey('tea.png') } },
  { table: 'reports', url: '/open/mine/report', form: { type: 'lord', targetId: 1, reason: '广告' } },
])(
  'five equal writes to $table at once are stored once, and each gets the same answer',
  async ({ table, url, form }) => {
    const { context, user } = await startWithPost()
    const [me, other] = [user(), user()]
    const send = (from: typeof me, clientId: string) => from.post(url, { ...form, clientId })

    // The five requests start without waiting for each other, so later ones can arrive while the
    // first is still being handled. A loop with `await` would only test repetitions of a finished
    // request.
    const answers = await Promise.all(Array.from({ length: 5 }, () => send(me, 'a')))
    expect(new Set(answers.map((answer) => JSON.stringify(answer))).size).toBe(1)
    expect(answers[0].code).toBe(0)
    // Neither is a repetition: the first has another client id, the second has the same one but
    // comes from another user.
    await Promise.all([send(me, 'b'), send(other, 'a')])
    expect(await send(me, 'a')).toEqual(answers[0])
    // One row for `me` with "a", sent six times in all, one for `me` with "b" and one for `other`
    // with "a" make 3.
    expect(context.db.value(`SELECT count(*) FROM ${table}`)).toBe(3)
  },
)

/**
 * The same person twice, because signing up for an activity and ordering a product name the fields
 * of the identity document differently.
 */
const guest = { name: '林小舟', certType: '护照', certNo: 'E1', phone: '13800000001' }
const traveler = { name: '林小舟', cardtype: '护照', cardno: 'E1', phone: '13800000001' }

// `found` counts only rows in the state that the request brings about, so it must go from 1 to 0
// by `undo` and back to 1, whether undoing deletes the row or only changes its status.
test.each<{ what: string; url: string; form: object; undo: Undo; found: string }>([
  {
    what: 'a cancelled order',
    url: '/open/durad/pro/order/create',
    form: {
      productid: 2,
      skuid: 1,
      rennum: 1,
      yudingname: '林小舟',
      yudingphone: '13800000001',
      chuxingrenList: [traveler],
    },
    undo: ({ me }, { orderId }) => me.post('/open/mine/order/cancel', { orderId }),
    found: "SELECT count(*) FROM orders WHERE status = 'unpaid'",
  },
  {
    what: 'a refund that the seller refused',
    url: '/open/mine/order/refund',
    form: { orderId: 1 },
    // Order 1 is the paid order that the test inserts itself, and its seller is `author`, so
    // nothing from the first answer is needed here.
    undo: ({ author }) => author.post('/open/qiyehao/orders/aftersale/reject', { orderId: 1 }),
    found: "SELECT count(*) FROM orders WHERE status = 'refunding'",
  },
  {
    what: 'a refunded activity ticket',
    url: '/open/api/activity/signup',
    form: { activityId: 3, quantity: 1, registrants: JSON.stringify([guest]) },
    undo: ({ me }, id) => me.post('/open/mine/ticket/refund', { id }),
    found: "SELECT count(*) FROM orders WHERE kind = 'signup' AND status = 'open'",
  },
  {
    what: 'a rejected application',
    url: '/open/renzheng/submit/gr',
    form: {
      realname: '林小舟',
      idcard: '31010119900307451X',
      idcardValid: '2020/01/05 - 长期',
      idcardFront: fileKey('front.png'),
      idcardBack: fileKey('back.png'),
    },
    // The review is called as a function, without a request. Application 1 is the one just
    // submitted, and the text is the reason for rejecting it.
    undo: ({ context }) => reviewApplication(context, 1, '照片模糊'),
    found: `SELECT count(*) FROM applications WHERE status = ${VERIFICATION.inReview}`,
  },
  {
    what: 'a deleted comment',
    url: '/open/interaction/review/add',
    form: { content: '你好', lordid: 1 },
    undo: ({ me }, { id }) => me.post('/open/interaction/review/delete', { reviewid: id }),
    found: 'SELECT count(*) FROM comments WHERE deleted_at IS NULL',
  },
  {
    what: 'a deleted sticker',
    url: '/open/mine/sticker/add',
    form: { url: fileKey('tea.png') },
    undo: ({ me }, id) => me.post('/open/mine/sticker/delete', { id }),
    found: 'SELECT count(*) FROM stickers',
  },
  {
    what: 'a dissolved group',
    url: '/open/chat/group',
    form: { name: '茶友' },
    undo: ({ me }, { sessionId }) => me.post('/open/chat/dissolve', { groupId: sessionId }),
    found: 'SELECT count(*) FROM chats WHERE closed_at IS NULL',
  },
])(
  '$what can be sent again and is not mistaken for a repeated request',
  async ({ url, form, undo, found }) => {
    // The forms above rely on this order of content: the post gets id 1, the tour 2 and the
    // activity 3.
    const { context, clock, author, user } = await startWithPost()
    const me = user()
    const start_at = clock.now + 9 * DAY_MS
    const times = { user_id: author.id, start_at, end_at: start_at }
    const tour = addContent(context, { ...times, kind: KIND.groupTour })
    const sku_id = context.db.insert('skus', { content_id: tour, price: 9990, stock: 9 })
    addContent(context, { ...times, kind: KIND.activity })
    for (const name of ['front.png', 'back.png']) addFile(context, me.id, name, Buffer.from(name))
    const parties = { buyer_id: me.id, seller_id: author.id }
    const paid = { kind: 'product', content_id: tour, sku_id, status: 'open', qty: 1, unit: 1, total: 1 }
    // The refund case needs this open order. It is also why the query for the activity ticket
    // filters by kind: without that, it would still count this order after the undo and find 1
    // instead of 0.
    context.db.insert('orders', { ...paid, ...parties, no: '1', created_at: clock.now })
    const send = () => me.postJson(url, { ...form, clientId: 'a' })

    const first = await send()
    expect(await send()).toEqual(first)
    await undo({ context, me, author }, first.data)
    expect(context.db.value(found)).toBe(0)
    expect(await send()).toMatchObject({ code: 0, msg: '' })
    // A replayed answer could look just like this one, so only the new row proves that the request
    // was carried out again.
    expect(context.db.value(found)).toBe(1)
  },
)

test('a changed form with the same client id keeps the first version and says so', async () => {
  const { context, user, lordid } = await startWithPost()
  const me = user()
  const send = (content: string) =>
    me.post('/open/interaction/review/add', { lordid, content, clientId: 'a' })

  // The elements of the array are awaited one after the other, so the first text is stored before
  // the second is sent.
  const [first, changed] = [await send('几点开始'), await send('几点结束')]
  expect(changed).toMatchObject({ code: 0, data: first.data, msg: '您已提交过，以首次提交的内容为准' })
  expect(context.db.all('SELECT body FROM comments')).toEqual([{ body: '几点开始' }])
})

test('saving a form again keeps the stored answers to other requests', async () => {
  const { context, user, lordid } = await startWithPost()
  const me = user()
  const comment = () =>
    me.post('/open/interaction/review/add', { lordid, content: '几点开始', clientId: 'a' })
  const first = await comment()
  const { data: tour } = await me.post('/open/group/save', { name: '柏林七日', statusid: 0 })
  // Both saves share a client id but differ in content. Unlike a changed comment, the later one
  // wins, since the form names an existing tour by its id.
  for (const name of ['柏林八日', '柏林九日'])
    await me.post('/open/group/save', { id: tour.id, name, statusid: 0, clientId: 'b' })
  expect(context.db.value('SELECT title FROM content WHERE id = ?', tour.id)).toBe('柏林九日')
  // The answer kept for client id "a" must survive the two saves under "b".
  expect(await comment()).toEqual(first)
})

test('comments are rate limited per user', async () => {
  const { clock, user, lordid } = await startWithPost()
  const [me, other] = [user(), user()]
  const comment = async (from: typeof me) =>
    (await from.post('/open/interaction/review/add', { lordid, content: '顶' })).code

  const codes = []
  // These comments have no client id, so equal texts aren't taken for repetitions. Of 31 comments
  // exactly one is refused, which makes the limit 30.
  for (let i = 0; i < 31; i++) codes.push(await comment(me))
  expect(codes.filter((code) => code === 429)).toHaveLength(1)
  expect(await comment(other)).toBe(0)
  clock.now += MINUTE_MS
  expect(await comment(me)).toBe(0)
})

test('a request whose account is deleted before its body has arrived writes nothing', async () => {
  const { app, context, user, lordid } = await startWithPost()
  const me = user()
  // A real connection is needed, because the headers have to arrive before the body. Port 0 lets
  // the system choose a free one.
  await app.listen({ port: 0 })
  const { port } = app.server.address() as AddressInfo
  const body = JSON.stringify({ lordid, content: '还在吗' })

  const reply = await new Promise<string>((resolve, reject) => {
    // The length is announced up front, so the server knows that a body is still to come. It
    // counts bytes, not characters: each Chinese character takes three in UTF-8.
    const late = request({
      port,
      path: '/open/interaction/review/add',
      method: 'POST',
      headers: {
        authorization: me.token,
        'content-type': 'application/json',
        'content-length': Buffer.byteLength(body),
      },
    })
    late.on('error', reject).on('response', (response) => {
      let text = ''
      response.on('data', (chunk) => (text += chunk)).on('end', () => resolve(text))
    })
    // Node would otherwise hold the headers back until the body is written, and the server would
    // never see the request that the next listener waits for.
    late.flushHeaders()
    // Runs when the headers have arrived. The token is still valid then, and the account is gone
    // before the body completes the request.
    app.server.once('request', async () => {
      await me.post('/open/auth/deleteAccount')
      late.end(body)
    })
  })

  expect(JSON.parse(reply).code).toBe(401)
  expect(context.db.value('SELECT count(*) FROM comments')).toBe(0)
})

test('the counters of content, comments and users are correct, also after an account is deleted', async () => {
  const { context, user, author, lordid } = await startWithPost()
  const [fan, other] = [user(), user()]
  const comment = async (from: typeof fan, more = {}) =>
    (await from.post('/open/interaction/review/add', { lordid, content: '好', ...more })).data.id
  for (const one of [fan, other]) {
    await one.post('/open/interaction/like', { lordid, state: 1 })
    await one.post('/open/interaction/collect', { lordid, state: 1 })
    await one.post('/open/interaction/view/add', { lordid })
    // The second view by the same user must not count: two users with two views each give 2, not
    // 4.
    await one.post('/open/interaction/view/add', { lordid })
    await one.post('/open/interaction/share', { lordid })
    await one.post('/open/user/follow', { targetUserId: author.id })
  }
  await other.post('/open/interaction/collect', { lordid, state: 0 })
  const first = await comment(fan)
  // A reply counts in `answers`, not in `comments`: the two top-level comments give 2 there, and
  // this one gives 1.
  await comment(other, { parentid: first })
  const kept = await comment(other)
  await fan.post('/open/interaction/review/like', { reviewid: kept })

  // The content query needs no condition, since the post is the only content.
  const counts = () => ({
    ...context.db.get<object>('SELECT likes, collects, views, shares, comments, answers FROM content'),
    fans: context.db.value('SELECT fans FROM users WHERE id = ?', author.id),
    commentLikes: context.db.value('SELECT likes FROM comments WHERE id = ?', kept),
  })
  const withFan = {
    likes: 2,
    collects: 1,
    views: 2,
    shares: 2,
    comments: 2,
    answers: 1,
    fans: 2,
    commentLikes: 1,
  }
  expect(counts()).toEqual(withFan)
  await fan.postJson('/open/auth/deleteAccount', { keepContent: false })
  // The reply by `other` goes with the comment that it answers, so `answers` falls to 0 and only
  // `kept` is left in `comments`. `collects` is 0 because `other` had already taken theirs back.
  // Shares stay at 2, as they aren't taken back with the account.
  const withoutFan = {
    likes: 1,
    collects: 0,
    views: 1,
    shares: 2,
    comments: 1,
    answers: 0,
    fans: 1,
    commentLikes: 0,
  }
  expect(counts()).toEqual(withoutFan)
})
