import { beforeEach, expect, test, vi } from 'vitest'
import { fakeServer, deferredReply, ok } from '@/testing/fakeServer'
import { HOUR_MS, MINUTE_MS } from '#shared/durations'
import { followUnread, getFollowLastView, markFollowViewed, refreshFollowUnread } from './followUnread'
import { setToken, setUserInfo } from '@/utils/login/session'
import { serverNow } from '@/utils/serverTime'

const DEVICE_NOW = Date.parse('2026-03-10T10:00:00+08:00')
const SERVER_NOW = DEVICE_NOW + 2 * HOUR_MS

/** Reply with the number of new posts, from a server whose clock differs from the phone's. */
const news = (now: number, count?: number) => ({
  ...ok({ now, count }),
  headers: { date: new Date(now).toUTCString() },
})

beforeEach(() => {
  vi.useFakeTimers({ now: DEVICE_NOW })
  localStorage.clear()
  setToken('token')
  setUserInfo({ userId: 1 })
  followUnread.count = 0
})

test('counting starts at the server time of the first reply', async () => {
  const seen = fakeServer(() => news(SERVER_NOW, 3))
  await refreshFollowUnread()
  expect(followUnread.count).toBe(0)
  await refreshFollowUnread()
  expect(followUnread.count).toBe(3)
  expect(seen.map(({ query }) => query.since)).toEqual(['0', String(SERVER_NOW)])
})

test('a last view in the future is corrected', async () => {
  fakeServer(() => news(DEVICE_NOW - 5000, 3))
  markFollowViewed(serverNow())
  await refreshFollowUnread()
  expect(followUnread.count).toBe(0)
  expect(getFollowLastView()).toBe(DEVICE_NOW - 5000)
})

test('viewing the feed resets the count and stores the server time', async () => {
  fakeServer(() => news(SERVER_NOW, 3))
  await refreshFollowUnread()
  await refreshFollowUnread()
  vi.advanceTimersByTime(MINUTE_MS)
  markFollowViewed(serverNow())
  expect(followUnread.count).toBe(0)
  expect(getFollowLastView()).toBe(SERVER_NOW + MINUTE_MS)
})

test('race condition: a count that was requested before the feed was viewed is dropped', async () => {
  fakeServer(() => news(SERVER_NOW))
  await refreshFollowUnread()
  const late = deferredReply<ReturnType<typeof news>>()
  fakeServer(() => late.reply)
  const refresh = refreshFollowUnread()
  markFollowViewed(serverNow())
  late.give(news(SERVER_NOW, 3))
  await refresh
  expect(followUnread.count).toBe(0)
})
