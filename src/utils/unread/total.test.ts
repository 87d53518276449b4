/*
 * Checks how the unread total is summed, cached, refreshed and reset, with a fake server and fake
 * timers. One fetch sends two requests, for notices and for chats, and stores their sum in the
 * shared `unread`. The pending request, the time of the count and the news timer are module state,
 * so each test starts with a logout that clears them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as events from '@/platform/events'
import { fakeServer, deferredReply, ok, refused } from '@/testing/fakeServer'
import { setToken, setUserInfo } from '@/utils/login/session'
import { countUnreadNews, fetchUnreadTotal, unread } from './total'

const answers = (notices: object, chats: object) => (request: { path: string }) =>
  ok(request.path === '/open/message/unread' ? notices : chats)

beforeEach(() => {
  vi.useFakeTimers()
  events.emit('bz:logout')
  setToken('token')
  setUserInfo({ userId: 1 })
})

// In the second row a total of 0 counts as missing: 2 + 1 from the kinds plus 4 chats make 7.
test.each([
  { rule: 'notices and chats are added', notices: { total: 5, like: 2 }, chats: { count: 4 }, total: 9 },
  {
    rule: 'a missing total is summed up from the kinds',
    notices: { total: 0, like: 2, comment: '1' },
    chats: { count: 4 },
    total: 7,
  },
  { rule: 'invalid counts are 0', notices: { like: -3, at: 'x', system: Infinity }, chats: {}, total: 0 },
])('$rule', async ({ notices, chats, total }) => {
  fakeServer(answers(notices, chats))
  expect(await fetchUnreadTotal()).toBe(total)
  expect(unread.total).toBe(total)
})

test('calls share one pair of requests, whose result is cached briefly', async () => {
  const seen = fakeServer(answers({ total: 1 }, { count: 1 }))
  await Promise.all([fetchUnreadTotal(), fetchUnreadTotal()])
  vi.advanceTimersByTime(1000)
  await fetchUnreadTotal()
  expect(seen).toHaveLength(2)
  // 1000 + 500 ms reach the limit of 1500 ms, so a second pair goes out.
  vi.advanceTimersByTime(500)
  await fetchUnreadTotal()
  expect(seen).toHaveLength(4)
})

test('a failure rejects and keeps the last count', async () => {
  fakeServer(answers({ total: 3 }, {}))
  await fetchUnreadTotal()
  fakeServer(() => refused(500, '服务器开小差了'))
  // A maximum age of 0 gets past the cached 3.
  await expect(fetchUnreadTotal(0)).rejects.toThrow('服务器开小差了')
  expect(unread.total).toBe(3)
})

test('a reply that arrives after the logout is dropped', async () => {
  const reply = deferredReply<ReturnType<typeof ok>>()
  fakeServer(() => reply.reply)
  const asked = fetchUnreadTotal()
  events.emit('bz:logout')
  // The logout has set `pending` to null, so this reply no longer counts as current.
  reply.give(ok({ total: 3 }))
  await asked
  expect(unread.total).toBe(0)
})

test('news that arrive while a count is cached are counted when the cache expires', async () => {
  let total = 1
  fakeServer(() => ok({ total }))
  await fetchUnreadTotal()
  total = 2
  // The count is still fresh: nothing is requested yet, but a timer is set for 1500 ms later.
  countUnreadNews()
  expect(unread.total).toBe(1)
  await vi.advanceTimersByTimeAsync(1500)
  expect(unread.total).toBe(2)
  expect(vi.getTimerCount()).toBe(0)
})
