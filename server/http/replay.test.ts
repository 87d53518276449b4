/*
 * Sends the same write more than once to a test server and checks what the repetition gets and
 * changes. All tests but the last go through `send`, whose key and token form, together with the
 * URL, the identity under which `StoredAnswers` looks up an answer. The tests then move the clock,
 * fill the disk or read the database to tell a replayed answer from a handler that ran again. The
 * last test posts through the users themselves and checks that the second attempt succeeds too.
 */
import { expect, test } from 'vitest'
import { MINUTE_MS } from '#shared/durations'
import { addContent, addMark } from '../db/seed/insert'
import { KIND, type Kind } from '../services/content/kinds'
import { hashPassword } from '../services/secrets'
import { startServer, type TestUser } from '../testing'

const PHONE = '13800000001'
const NEW_PHONE = '13900000002'

async function startWithSender() {
  const server = await startServer()
  const { app, codes } = server
  const me = server.user({ phone: PHONE, password: await hashPassword('harbour-7') })
  // The table below names content by the literal id 1, so adding other content before this post
  // could make those rows hit something else.
  const lordid = addContent(server.context, { kind: KIND.picturePost, user_id: me.id })
  /** `code` in the form is replaced by the last code that was sent. */
  const send = async (url: string, form: object = {}, key = 'a', token = me.token) => {
    // For a form without `code` this spreads `false`, which adds nothing. The code is looked up
    // when sending, so the request that triggers it must have been awaited before.
    const payload = { ...form, ...('code' in form && { code: codes.at(-1)?.code }) }
    const headers = { authorization: token, 'idempotency-key': key }
    return (await app.inject({ method: 'POST', url, headers, payload })).json()
  }
  return { ...server, me, lordid, send }
}

test.each([
  { url: '/open/auth/login', form: { phone: PHONE, password: 'harbour-7' }, token: '' },
  { url: '/open/auth/sendCode', form: { phone: NEW_PHONE }, token: '' },
  { url: '/open/auth/logout' },
  { url: '/open/auth/deleteAccount', form: { keepContent: false } },
  { url: '/open/mine/password/send-code' },
  {
    before: { url: '/open/mine/password/send-code', form: {} },
    url: '/open/mine/password/update-by-code',
    form: { newPwd: 'lantern-9', code: '' },
  },
  {
    before: { url: '/open/mine/phone/send-code', form: { newPhone: NEW_PHONE } },
    url: '/open/mine/phone/update',
    form: { newPhone: NEW_PHONE, code: '' },
  },
  { url: '/open/interaction/share', form: { lordid: 1 } },
  { url: '/open/interaction/review/add', form: { lordid: 1, content: '你好' } },
  { url: '/open/creator/works/delete', form: { id: 1 } },
  { url: '/open/chat/group', form: { name: '茶友' } },
])('$url runs once when it is repeated, also while the first request is running', async (row) => {
  const { url, form, token, before: preparation } = row
  const { context, send } = await startWithSender()
  if (preparation) await send(preparation.url, preparation.form)
  // An empty `token` from the table stays empty, since the default `me.token` replaces just
  // `undefined`.
  const repeat = () => send(url, form, 'b', token)

  // Both are sent before either is awaited, so the second can meet an answer that is still a
  // pending promise.
  const [first, meanwhile] = await Promise.all([repeat(), repeat()])
  expect(first.code).toBe(0)
  expect(meanwhile).toEqual(first)
  // SQLite's running count of changed rows. Equal answers alone wouldn't prove that the handler
  // was skipped; an unchanged count shows that the third request wrote nothing.
  const written = context.db.value('SELECT total_changes()')
  // After a logout or account deletion the token's session is gone, yet the answer is found,
  // because the lookup hashes the raw header instead of resolving a user.
  expect(await repeat()).toEqual(first)
  expect(context.db.value('SELECT total_changes()')).toBe(written)
})

test('an answer is replayed for two minutes, only to its sender and for the same key', async () => {
  const { clock, user, send, context } = await startWithSender()
  const lordid = addContent(context, { kind: KIND.picturePost, user_id: user().id })
  const shares = () => context.db.value('SELECT shares FROM content WHERE id = ?', lordid)
  const share = (key: string, token?: string) => send('/open/interaction/share', { lordid }, key, token)
  await share('a')
  await share('a')
  expect(shares()).toBe(1)
  await share('b')
  await share('a', user().token)
  expect(shares()).toBe(3)
  // An answer exactly this old has expired: `find` stops at entries with `at` later than now minus
  // two minutes and deletes the older ones before it.
  clock.now += 2 * MINUTE_MS
  await share('a')
  expect(shares()).toBe(4)
})

test('a repeated write gets its answer although the rate limit is reached or the disk is full', async () => {
  const { disk, send } = await startWithSender()
  const create = (key: string) => send('/open/chat/group', { name: '茶友' }, key)
  const first = await create('0')
  // With key '0' this makes ten groups, which uses up the route's limit, so the new key '10' gets
  // 429.
  for (let i = 1; i < 10; i++) await create(`${i}`)
  expect([await create('0'), (await create('10')).code]).toEqual([first, 429])
  // The 429 for key '10' came from a hook, before anything was stored, so the key counts as new
  // again. The disk is checked before the rate limit, hence 507.
  disk.free = 0
  expect([await create('0'), (await create('10')).code]).toEqual([first, 507])
})

test('a refusal is not stored, so a flood of refused requests fills no memory', async () => {
  const { me, lordid, send, context } = await startWithSender()
  // The key is 'a' both times, so a stored refusal would be replayed even after the content with
  // the next id exists.
  const share = async () => (await send('/open/interaction/share', { lordid: lordid + 1 })).code
  expect(await share()).not.toBe(0)
  addContent(context, { kind: KIND.picturePost, user_id: me.id })
  expect(await share()).toBe(0)
})

test('a repeated action succeeds for a user who tries again after a lost reply', async () => {
  const { context, user } = await startServer()
  const [me, friend] = [user(), user()]
  const add = (kind: Kind) => addContent(context, { kind, user_id: me.id })
  const [id, tour, activity] = [add(KIND.picturePost), add(KIND.groupTour), add(KIND.activity)]
  const exhibition = { productId: add(KIND.exhibition), type: 'zhan' }
  for (const [one, other] of [
    [me, friend],
    [friend, me],
  ])
    addMark(context, one.id, 'follow', other.id)
  const { data: group } = await me.post('/open/chat/group', { name: '茶友', memberIds: friend.id })
  const groupId = group.sessionId
  const { messageId } = (await me.post('/open/chat/send', { ...group, content: '你好' })).data
  const { data: comment } = await me.post('/open/interaction/review/add', { lordid: id, content: '你好' })

  const failures: string[] = []
  // The order matters, since the rows share their data: the comment goes before its post, and
  // `friend` has already quit when `removeMember` runs.
  for (const [url, form, sender = me] of [
    ['/open/interaction/review/delete', { reviewid: comment.id }],
    ['/open/creator/works/delete', { id }],
    ['/open/qiyehao/products/offline', exhibition],
    ['/open/qiyehao/products/delete', exhibition],
    ['/open/group/offline', { id: tour }],
    ['/open/group/delete', { id: tour }],
    ['/open/api/activity/offline', { id: activity }],
    ['/open/api/activity/delete', { id: activity }],
    ['/open/chat/recall', { messageId }],
    ['/open/chat/delete', { messageId }],
    ['/open/chat/session/clear', group],
    ['/open/chat/session/delete', group],
    ['/open/chat/quit', { groupId }, friend],
    ['/open/chat/group/removeMember', { groupId, targetUserId: friend.id }],
    ['/open/mine/blacklist/add', { blockedUserId: friend.id }],
  ] as [string, Record<string, unknown>, TestUser?][])
    for (const time of ['first', 'again']) {
      const { code, msg } = await sender.post(url, form)
      // Collected instead of asserted at once, so that one run names every failing route and
      // attempt.
      if (code) failures.push(`${url} ${time}: ${msg}`)
    }
  expect(failures).toEqual([])
})
