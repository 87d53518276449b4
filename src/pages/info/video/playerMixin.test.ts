/*
 * Checks how the player moves through a feed of six videos: which ones a swipe skips, what a
 * failed or cancelled switch leaves behind, and when a view is recorded. `open` builds the page on
 * stubs of `homeApi`, and the tests then call the switching functions directly instead of sending
 * touches. The detail stub reads `details` at the time of a request, so a test steers the replies
 * by assigning it before or between swipes.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { homeApi } from '@/api/home'
import type { PostDetail } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import { networkState } from '@/utils/offline/networkState'
import { recordView } from '@/utils/marks/recordView'
import { ApiError } from '@/utils/request'
import { preloadNear } from './feed/nearVideos'
import { playNextVideo, switchByVideoSwipe } from './feed/videoSwitch'
import { playerMixin } from './playerMixin'
import { IOS } from './variant'

// The real function still runs; the spy only records its calls.
vi.mock('@/utils/marks/recordView', { spy: true })

/**
 * Spread over a detail, these fields make a video that this viewer is refused, with the login text
 * as its toast.
 */
const SECRET = { datapower: 2, addcode: 7 }

/** Errors, and fields that differ from a public video, by id. */
let details: Record<string, Partial<PostDetail> | Error>
let toasts: string[]

beforeEach(() => {
  details = {}
  toasts = []
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(dialogs, 'toast').mockImplementation((text) => void toasts.push(text))
  // Only the first page has videos, so the feed ends after 6.
  vi.spyOn(homeApi, 'getFeed').mockImplementation(async ({ p }) => {
    const list = p ? [] : [1, 2, 3, 4, 5, 6].map((lordid) => ({ lordid, typeid: 35 }))
    return { code: 0, msg: '', data: { list, page: p, hasMore: false } as any }
  })
  // An `Error` entry is thrown like a failed request. Other entries are spread last, so they win
  // over the public defaults.
  vi.spyOn(homeApi, 'getDetail').mockImplementation(async (id) => {
    const detail = details[id]
    if (detail instanceof Error) throw detail
    return { code: 0, msg: '', data: { lordid: id, videos: `https://videos/${id}.mp4`, ...detail } as any }
  })
})

/** The player at the first of six videos. */
async function open() {
  // `mount` doesn't run the page hooks `onLoad` and `onShow`, so their main steps follow by hand.
  // `lordId` must be set before `loadVideoData`, which reads it first and compares it again when
  // the detail arrives.
  const page = defineComponent({ mixins: [playerMixin(IOS)], render: () => null })
  const { vm } = mount(page, { global: { mocks: { $page: { route: 'pages/info/video_ios' } } } })
  // It starts as true, which would keep `canSwipe` and `mayPlay` false.
  vm.isHidden = false
  vm.lordId = '1'
  vm.initVideoFeed('1', '0', 'video')
  await vm.loadVideoData()
  await vm.ensureVideoFeedSeeked()
  return vm
}

test('records a view only for videos that were on screen, once each', async () => {
  const vm = await open()
  await preloadNear(vm.self)
  await flushPromises()
  const loaded = vi.mocked(homeApi.getDetail).mock.calls.map(([id]) => String(id)) // some by the players of other tests
  expect(new Set(loaded).size).toBe(6)

  await switchByVideoSwipe(vm.self, 1)
  // Back to video 1, which `_viewedIds` already holds, so no third view is recorded.
  await switchByVideoSwipe(vm.self, -1)
  expect(vi.mocked(recordView).mock.calls.map(([id]) => id)).toEqual(['1', '2'])
})

test('a swipe skips videos that are deleted or not visible to this viewer', async () => {
  details = { 2: SECRET, 3: new ApiError('内容已下架', { code: 460, msg: '内容已下架', data: null }) }
  const vm = await open()
  await switchByVideoSwipe(vm.self, 1)
  expect(vm.lordId).toBe('4')
  expect(toasts).toEqual([])
  // Refused ids also leave the feed.
  expect(vm.videoFeed).toEqual(['1', '4', '5', '6'])
})

test('after three refused videos the current one stays, and the last refusal is shown', async () => {
  // Video 5 could be shown, but the swipe gives up before reaching it.
  details = { 2: SECRET, 3: SECRET, 4: SECRET }
  const vm = await open()
  await switchByVideoSwipe(vm.self, 1)
  expect(vm.lordId).toBe('1')
  expect(toasts).toEqual(['登录后即可查看该内容'])
})

test('a video that failed to load is requested again by the next swipe', async () => {
  details = { 2: new Error('request:fail timeout') }
  const vm = await open()
  await switchByVideoSwipe(vm.self, 1)
  expect([vm.lordId, toasts]).toEqual(['1', ['视频切换失败']])

  // Arriving at 2 now shows that a plain error, unlike a refusal, left the id in the feed.
  details = {}
  await switchByVideoSwipe(vm.self, 1)
  expect(vm.lordId).toBe('2')
})

test('opening a panel cancels a swipe, but leaving the page does not cancel a chosen video', async () => {
  const vm = await open()
  const swipe = switchByVideoSwipe(vm.self, 1)
  // Set before the swipe is awaited, so the panel opens in the middle of the switch and turns
  // `canSwipe` false.
  vm.openPanel = 'comments'
  await swipe
  expect(vm.lordId).toBe('1')

  const choice = playNextVideo(vm.self, '5')
  vm.isHidden = true
  await choice
  // The choice is carried out on a hidden page; `mayPlay` only keeps the video from starting.
  expect([vm.lordId, vm.mayPlay]).toEqual(['5', false])
  expect(vm.videoFeed.slice(0, 3)).toEqual(['1', '5', '2'])
})

test('while the next video loads, a swipe back cancels the switch', async () => {
  const vm = await open()
  const swipe = switchByVideoSwipe(vm.self, 1)
  await switchByVideoSwipe(vm.self, -1)
  // Awaited too, so that a late reply for video 2 has had its chance to change `lordId`.
  await swipe
  expect([vm.lordId, vm.videoSwipePending]).toEqual(['1', 0])

  await switchByVideoSwipe(vm.self, 1)
  expect(vm.lordId).toBe('2')
})

test('offline, a swipe to a video that is not loaded fails until the server replies again', async () => {
  const vm = await open()
  await preloadNear(vm.self)
  await flushPromises()
  const isOffline = vi.spyOn(networkState, 'isOffline').mockReturnValue(true)
  // Set after preloading, so only a new request made by the swipe can meet this error.
  details = { 2: new Error('request:fail no reply') }
  await switchByVideoSwipe(vm.self, 1)
  expect([vm.lordId, toasts]).toEqual(['1', [networkState.SERVER_FAIL_TOAST_TEXT]])

  // `isOffline` still returns true here: a successful reply is enough for the switch.
  details = {}
  await switchByVideoSwipe(vm.self, 1)
  expect(vm.lordId).toBe('2')
  isOffline.mockRestore()
})
