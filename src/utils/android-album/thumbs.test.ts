/*
 * Runs the thumbnail queue against a fake gallery and checks what it requests, in which order, and
 * what it writes to the items. Fake timers control the scroll pause, and `settle` lets pending
 * promises finish. The queue, its running count and the first visible index are module state that
 * outlives a test, so each test has to let its jobs finish before the next one starts.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { gallery, type MediaType } from '@/platform/gallery'
import { peekThumb, queueThumb, pauseThumbs } from './thumbs'
import type { AlbumItem } from './types'

vi.mock('@/platform/gallery', () => ({ gallery: { thumbnail: vi.fn() } }))

const makeThumbnail = vi.mocked(gallery!.thumbnail)
/**
 * Advancing by 0 ms runs no later timers, but lets the promise chain of `makeThumb` continue.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)

/** A new item each time, because thumbnails are cached. */
let itemCount = 0
const item = (type: MediaType = 'image') => ({ type, thumb: '', mediaId: `m${++itemCount}` }) as AlbumItem

const requestedIds = () => makeThumbnail.mock.calls.map(([id]) => id)

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  makeThumbnail.mockReset().mockResolvedValue({ picture: new Blob(), duration: 0 })
})

test('a finished thumbnail is set on its item and cached', async () => {
  const video = item('video')
  makeThumbnail.mockResolvedValue({ picture: new Blob(), duration: 2.5 })
  queueThumb(video, 0)
  await settle()
  // The duration of 2.5 s is rounded to 3.
  expect(video).toMatchObject({ thumb: expect.stringMatching(/^blob:/), duration: 3 })
  expect(peekThumb('video', video.mediaId!)).toBe(video.thumb)
  // Photos and videos have separate cache paths, so an equal id doesn't mix them up.
  expect(peekThumb('image', video.mediaId!)).toBe('')
})

test('scrolling pauses the queue; then album covers and visible items come first', async () => {
  pauseThumbs(8)
  // With 8 as the first visible index, the ranks are 10008, 10001, 0, 1 and -1, which gives the
  // order 4, 2, 3, 1, 0 below.
  const items = [0, 7, 8, 9, -1].map((index) => {
    const photo = item()
    queueThumb(photo, index)
    return photo
  })
  // This works only while the queue is paused: a job that has started is no longer in the list.
  queueThumb(item(), 8)() // cancelled, as for an item scrolled out of view
  await vi.advanceTimersByTimeAsync(199)
  expect(requestedIds()).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(requestedIds()).toEqual([4, 2, 3, 1, 0].map((n) => items[n].mediaId))
})

test('one video is decoded at a time, and a broken one does not block the queue', async () => {
  const [broken, next] = [item('video'), item('video')]
  let fail!: (reason: Error) => void
  makeThumbnail.mockImplementationOnce(() => new Promise((_, reject) => (fail = reject)))
  // The first visible index is still 8 from the test before, so index 1 ranks ahead of 0. The
  // broken video goes first because `queueThumb` starts it at once.
  queueThumb(broken, 0)
  queueThumb(next, 1)
  await settle()
  expect(requestedIds()).toEqual([broken.mediaId])
  fail(new Error('not a video'))
  await settle()
  expect([broken.thumbFailed, next.thumb]).toEqual([true, expect.stringMatching(/^blob:/)])
})
