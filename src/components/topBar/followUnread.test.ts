import { beforeEach, expect, test, vi } from 'vitest'
import { fakeServer, held, ok } from '@/testing/fakeServer'
import { HOUR_MS, MINUTE_MS } from '#shared/durations'
import { followUnread, getFollowLastView, markFollowViewed, refreshFollowUnread } from './followUnread'
import { setToken, setUserInfo } from '@/utils/login/session'
import { serverNow } from '@/utils/serverTime'

const DEVICE_NOW = Date.parse('2026-03-10T10:00:00+08:00')
const SERVER_NOW = DEVICE_NOW + 2 * HOUR_MS

/** How many posts are new, from a server with a clock of its own. */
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

test('counting begins with the first answer, in the time of the server', async () => {
  const seen = fakeServer(() => news(SERVER_NOW, 3))
  await refreshFollowUnread()
  expect(followUnread.count).toBe(0)
  await refreshFollowUnread()
  expect(followUnread.count).toBe(3)
  expect(seen.map(({ query }) => query.since)).toEqual(['0', String(SERVER_NOW)])
})

test('a last look that lies in the future is set right', async () => {
  fakeServer(() => news(DEVICE_NOW - 5000, 3))
  markFollowViewed(serverNow())
  await refreshFollowUnread()
  expect(followUnread.count).toBe(0)
  expect(getFollowLastView()).toBe(DEVICE_NOW - 5000)
})

test('a look at the feed takes the count away and is noted in the time of the server', async () => {
  fakeServer(() => news(SERVER_NOW, 3))
  await refreshFollowUnread()
  await refreshFollowUnread()
  vi.advanceTimersByTime(MINUTE_MS)
  markFollowViewed(serverNow())
  expect(followUnread.count).toBe(0)
  expect(getFollowLastView()).toBe(SERVER_NOW + MINUTE_MS)
})

test('a count that was asked for before the look says nothing any more', async () => {
  fakeServer(() => news(SERVER_NOW))
  await refreshFollowUnread()
  const late = held<ReturnType<typeof news>>()
  fakeServer(() => late.reply)
  const asked = refreshFollowUnread()
  markFollowViewed(serverNow())
  late.give(news(SERVER_NOW, 3))
  await asked
  expect(followUnread.count).toBe(0)
})
