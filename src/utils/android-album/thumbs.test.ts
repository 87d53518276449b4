import { beforeEach, expect, test, vi } from 'vitest'
import { gallery, type MediaType } from '@/platform/gallery'
import { peekThumb, queueThumb, restThumbs } from './thumbs'
import type { AlbumItem } from './types'

vi.mock('@/platform/gallery', () => ({ gallery: { thumbnail: vi.fn() } }))

const draw = vi.mocked(gallery!.thumbnail)
const settle = () => vi.advanceTimersByTimeAsync(0)

/** Another photo each time: what has been drawn once is known for good. */
let made = 0
const item = (type: MediaType = 'image') => ({ type, thumb: '', mediaId: `m${++made}` }) as AlbumItem

const drawn = () => draw.mock.calls.map(([id]) => id)

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  draw.mockReset().mockResolvedValue({ picture: new Blob(), duration: 0 })
})

test('a thumbnail stands in its item, and is there at the next look', async () => {
  const video = item('video')
  draw.mockResolvedValue({ picture: new Blob(), duration: 2.5 })
  queueThumb(video, 0)
  await settle()
  expect(video).toMatchObject({ thumb: expect.stringMatching(/^blob:/), duration: 3 })
  expect(peekThumb('video', video.mediaId!)).toBe(video.thumb)
  expect(peekThumb('image', video.mediaId!)).toBe('')
})

test('a moving grid rests the work; then covers and what is on screen come first', async () => {
  restThumbs(8)
  const items = [0, 7, 8, 9, -1].map((index) => {
    const photo = item()
    queueThumb(photo, index)
    return photo
  })
  queueThumb(item(), 8)() // already scrolled away
  await vi.advanceTimersByTimeAsync(199)
  expect(drawn()).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(drawn()).toEqual([4, 2, 3, 1, 0].map((n) => items[n].mediaId))
})

test('one video is opened at a time, and a broken one holds nobody up', async () => {
  const [broken, next] = [item('video'), item('video')]
  let fail!: (reason: Error) => void
  draw.mockImplementationOnce(() => new Promise((_, reject) => (fail = reject)))
  queueThumb(broken, 0)
  queueThumb(next, 1)
  await settle()
  expect(drawn()).toEqual([broken.mediaId])
  fail(new Error('not a video'))
  await settle()
  expect([broken.thumbFailed, next.thumb]).toEqual([true, expect.stringMatching(/^blob:/)])
})
