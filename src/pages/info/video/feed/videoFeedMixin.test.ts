/*
 * Tests `videoFeedMixin` on a bare component, against a fake `homeApi.getFeed` that serves
 * numbered posts page by page. Opening a video requests nothing by itself, so the tests then await
 * the search for its position or for a next video. They compare the resulting order and, in some
 * cases, the requested pages.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { type FeedPage, type FeedQuery, homeApi } from '@/api/home'
import { ContentType } from '@/api/records'
import { videoFeedMixin } from './videoFeedMixin'

const Page = defineComponent({ mixins: [videoFeedMixin], render: () => null })

let requestedPages: number[]

beforeEach(() => {
  requestedPages = []
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

/** A server with these posts, `size` per page. Videos have ids below 1000. */
function serve(ids: number[], size = 10): void {
  vi.spyOn(homeApi, 'getFeed').mockImplementation(async ({ p }: FeedQuery) => {
    requestedPages.push(p)
    const rows = ids.slice(p * size, (p + 1) * size)
    const list = rows.map((lordid) => ({
      lordid,
      typeid: lordid < 1000 ? ContentType.video : ContentType.picturePost,
    }))
    return { code: 0, msg: '', data: { list, page: p, hasMore: (p + 1) * size < ids.length } as FeedPage }
  })
}

function open(id: number, hint?: number, feed?: string) {
  const { vm } = mount(Page)
  vm.initVideoFeed(String(id), hint === undefined ? undefined : String(hint), feed)
  const neighbours = () => [-1, 0, 1].map((step) => vm.videoFeed[vm.videoFeedIndex + step])
  return { vm, neighbours }
}

const upTo = (count: number): number[] => Array.from({ length: count }, (_, i) => i + 1)

// The search starts one page before the hinted one, first with an assumed page size of 30, then
// with the real 10. Index 65 gives page 2 - 1 = 1; pages 1 to 3 lack the video, so it restarts at
// 6 - 1 = 5. Id 500 is on no page: after three pages and four more, it is inserted at index 14.
test.each([
  { id: 1, hint: 0, around: [undefined, '1', '2'], pages: [0] },
  { id: 26, hint: 25, around: ['25', '26', '27'], pages: [0, 1, 2] },
  { id: 66, hint: 65, around: ['65', '66', '67'], pages: [1, 2, 3, 5, 6] },
  { id: 500, hint: 14, around: ['14', '500', '15'], pages: [0, 1, 2, 3, 4, 5, 6] },
])('in the video tab, the video at index $hint keeps its neighbours', async ({ id, hint, around, pages }) => {
  serve(upTo(90))
  const { vm, neighbours } = open(id, hint, 'video')
  await vm.ensureVideoFeedSeeked()
  expect(neighbours()).toEqual(around)
  expect(requestedPages).toEqual(pages)
})

test('outside the video tab, the feed holds the recommended videos, with the opened one at its position', async () => {
  serve([1001, 5, 1002, 7, 1003, 5, 9])
  const { vm } = open(7)
  await vm.ensureVideoFeedSeeked()
  // The picture posts are filtered out, and the repeated 5 is added only once.
  expect(vm.videoFeed).toEqual(['5', '7', '9'])
  expect(vm.videoFeedIndex).toBe(1)
})

test('loads pages until a video follows or the feed ends', async () => {
  // Page 0 has one video, page 1 none and page 2 the last one, so an empty page must not end the
  // search.
  serve([1, ...upTo(20).map((n) => 1000 + n), 2])
  const { vm } = open(1)
  expect(await vm.ensureNextVideo()).toBe(true)
  vm.videoFeedIndex = 1
  expect(await vm.ensureNextVideo()).toBe(false)
  expect(requestedPages).toEqual([0, 1, 2])
})

test('after a network error the next swipe loads the feed again', async () => {
  vi.spyOn(homeApi, 'getFeed').mockRejectedValue(new Error('request:fail'))
  const { vm } = open(1, 0, 'video')
  // Failed loads leave the source empty, which clears the stored seek promise; otherwise the next
  // call would not search again.
  expect(await vm.ensureNextVideo()).toBe(false)

  serve(upTo(3))
  expect(await vm.ensureNextVideo()).toBe(true)
  expect(vm.videoFeed).toEqual(['1', '2', '3'])
})

test('a video can be put next or removed, while the one on screen stays', async () => {
  serve(upTo(5))
  const { vm } = open(3, 2, 'video')
  await vm.ensureVideoFeedSeeked()
  // Taking 1 from before the current video shifts the index from 2 to 1, so 1 is reinserted at
  // index 2.
  vm.putNextInVideoFeed('1')
  vm.removeFromVideoFeed('4')
  vm.removeFromVideoFeed('3')
  expect(vm.videoFeed).toEqual(['2', '3', '1', '5'])
  expect(vm.videoFeedIndex).toBe(1)
})

test('continues the list that the video was opened from, in its order and with its next page', async () => {
  serve(upTo(30), 3)
  const { vm } = open(8, 1)
  vm.followVideoList({ ids: ['9', '8', '7'], order: { scene: 'home', seed: 5 }, page: 4, hasMore: true })
  // The list already contains 8, which fixes its position without a request.
  expect(await vm.ensureNextVideo()).toBe(true)
  expect(requestedPages).toEqual([])

  await vm.loadVideoFeedPage()
  expect(homeApi.getFeed).toHaveBeenLastCalledWith(expect.objectContaining({ p: 4, scene: 'home', seed: 5 }))
  expect(vm.videoFeed).toEqual(['9', '8', '7', '13', '14', '15'])
})

test('a swipe finds a video after 1.5 s, even if the position of the first one is still unknown', async () => {
  vi.useFakeTimers()
  serve(upTo(90))
  const getFeed = vi.mocked(homeApi.getFeed).getMockImplementation()!
  const delay = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
  vi.mocked(homeApi.getFeed).mockImplementation((query) => delay(1000).then(() => getFeed(query)))

  const { vm, neighbours } = open(66, 65, 'video')
  const next = vm.ensureNextVideo()
  // Only page 1 has arrived, so the feed is still provisional: 66, then 11 to 20.
  await vi.advanceTimersByTimeAsync(1500)
  expect(await next).toBe(true)
  vm.videoFeedIndex = 1
  const seen = vm.videoFeed[1]

  await vi.advanceTimersByTimeAsync(9000)
  // The search restarts at page 5 but keeps the watched pair, 66 and 11, together. Page 6 then
  // places both between 65 and 67.
  expect(neighbours()).toEqual(['66', seen, '67'])
  vi.useRealTimers()
})
