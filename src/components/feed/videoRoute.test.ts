/*
 * Tests the URL of the video page on each platform and the life of a prefetched post: requested at
 * the tap, stored when it arrives, handed out once. A fake server answers the requests, and some
 * replies are held back so that a read or a logout can happen while a request is still running.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as device from '@/platform/device'
import * as events from '@/platform/events'
import { fakeServer, deferredReply, type FakeReply, ok, refused } from '@/testing/fakeServer'
import { prefetchPostDetail, readPrefetchedPostDetail, videoDetailUrl } from './videoRoute'

// Keeps the real functions but lets a test override single calls, as the platform test does with
// `info`.
vi.mock('@/platform/device', { spy: true })

// The prefetched posts live in the module, not in a test. Logout empties both maps, so each test
// starts without posts.
beforeEach(() => {
  events.emit('bz:logout')
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

test.each<{ platform: device.DeviceInfo['platform']; query?: string | object; url: string }>([
  { platform: 'ios', query: { id: 5, cover: '', feed: null }, url: '/pages/info/video_ios?id=5' },
  { platform: 'android', query: '?&id=5', url: '/pages/info/video_android?id=5' },
  { platform: 'web', query: { cover: 'a/b&c' }, url: '/pages/info/video_android?cover=a%2Fb%26c' },
  { platform: 'web', url: '/pages/info/video_android' },
])('on $platform a video with $query opens $url', ({ platform, query, url }) => {
  vi.mocked(device.info).mockReturnValueOnce({ ...device.info(), platform })
  expect(videoDetailUrl(query as string)).toBe(url)
})

test('two taps prefetch a post once, and it can be read once', async () => {
  const seen = fakeServer(({ query }) => ok({ lordid: query.lordid }))
  const first = prefetchPostDetail(5)
  expect(prefetchPostDetail('5')).toBe(first)
  expect(await first).toEqual({ lordid: '5' })
  // The post is already stored, so there is nothing to load and no second request.
  expect(prefetchPostDetail(5)).toBeNull()
  expect(seen).toHaveLength(1)

  expect(readPrefetchedPostDetail(5)).toEqual({ lordid: '5' })
  expect(readPrefetchedPostDetail(5)).toBeNull()
})

test.each([
  { who: 'a page that has already read it', take: () => void readPrefetchedPostDetail(5) },
  { who: 'a user who has logged out', take: () => events.emit('bz:logout') },
])('a post that arrives for $who is not stored', async ({ take }) => {
  const { reply, give } = deferredReply<FakeReply>()
  fakeServer(() => reply)
  const loading = prefetchPostDetail(5)
  // Both actions remove the running request from `loading`. The reply then no longer finds its own
  // promise there and is returned without being stored.
  take()
  give(ok({ lordid: 5 }))
  expect(await loading).toEqual({ lordid: 5 })
  expect(readPrefetchedPostDetail(5)).toBeNull()
})

test('only the eight newest posts are stored', async () => {
  fakeServer(({ query }) => ok(query))
  // Awaiting each one makes the order of arrival certain. The ninth post raises the size above
  // eight, which drops post 1 and keeps post 2.
  for (let id = 1; id <= 9; id++) await prefetchPostDetail(id)
  expect([readPrefetchedPostDetail(1), readPrefetchedPostDetail(2)]).toEqual([
    null,
    expect.objectContaining({ lordid: '2' }),
  ])
})

test('a failed prefetch stores nothing', async () => {
  fakeServer(() => refused(1, '已删除'))
  expect(await prefetchPostDetail(5)).toBeNull()
  expect(readPrefetchedPostDetail(5)).toBeNull()
  expect(prefetchPostDetail('')).toBeNull()
})
