import { beforeEach, expect, test, vi } from 'vitest'
import { PlatformError } from '@/platform/errors'
import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { held } from '@/testing/fakeServer'
import { clientConfig } from '../clientConfig'
import { offlineCache } from '../offline/offlineCache'
import { imgCache } from './imgCache'

vi.mock('@/platform/files')
vi.mock('@/platform/idle', () => ({ whenIdle: async () => {} }))

const KEY = 'bz_img_cache_index_v1'
const MB = 1024 * 1024
const SAVED_MS = 3000

const download = vi.mocked(files.downloadTo)
const setSize = (size: number) => vi.mocked(files.info).mockResolvedValue({ name: '', size, type: '' })
const settle = () => vi.advanceTimersByTimeAsync(0)

async function load(...urls: string[]): Promise<void> {
  urls.forEach(imgCache.imageCacheSrc)
  await settle()
}

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  vi.mocked(files.hasFolder).mockReturnValue(true)
  vi.mocked(files.exists).mockReturnValue(true)
  vi.mocked(files.remove).mockResolvedValue()
  download.mockImplementation(async (name) => name)
  setSize(1000)
  imgCache.clearImageCache()
  vi.clearAllMocks()
})

test('a picture is loaded once, and shown from the device from then on', async () => {
  const address = `${clientConfig.static.domain}a.jpg?x-oss-process=image/resize,w_528/quality,q_85`
  expect([imgCache.cachedCover('a.jpg'), imgCache.cachedCover('a.jpg', 0)]).toEqual([address, address])
  await settle()

  expect(download).toHaveBeenCalledExactlyOnceWith(expect.any(String), address, expect.anything())
  expect(imgCache.cachedCover('a.jpg')).toBe(download.mock.calls[0][0])
  expect(imgCache.getImageCacheStats()).toEqual({ count: 1, bytes: 1000 })
})

test('a list that was kept before its pictures came shows them from the device', async () => {
  offlineCache.save('home', [{ img: 'a.jpg' }, { img: 'b.jpg' }])
  await load('a.jpg')
  const kept = { img: download.mock.calls[0][0] }
  expect(offlineCache.read('home')?.payload).toEqual([kept, { img: 'b.jpg' }])
})

test.each([
  ['abc', '3772q3_3.jpg'],
  ['a.PNG?b.gif', expect.stringMatching(/_b\.png$/)],
  ['a.png/b.gif', expect.stringMatching(/_b\.gif$/)],
  ['a.svg', expect.stringMatching(/_5\.jpg$/)],
])('the copy of %s is called %s', async (url, name) => {
  await load(url)
  expect(imgCache.imageCacheSrc(url).replace('_doc/bz_img_cache/', '')).toEqual(name)
})

test.each(['', '/static/a.png', '_doc/a.png', 'blob:a', 'data:a'])('"%s" needs no copy', (url) => {
  expect(imgCache.imageCacheSrc(url)).toBe(url)
  expect(download).not.toHaveBeenCalled()
})

test('a copy that the browser has cleared away is loaded again', async () => {
  await load('a', 'b')
  const [lost] = download.mock.calls[0]
  vi.mocked(files.exists).mockImplementation((path) => path !== lost)
  expect(['a', 'b'].map(imgCache.imageCacheSrc)).toEqual(['a', expect.stringMatching(/^_doc/)])
  await settle()
  expect(download.mock.calls.map(([, url]) => url)).toEqual(['a', 'b', 'a'])
})

test('a picture fitted to a height is asked for in that size, or as it is', () => {
  expect(imgCache.cachedCoverFit('a.jpg', 112)).toMatch(
    /a\.jpg\?x-oss-process=image\/resize,h_336\/quality,q_85$/,
  )
  expect(imgCache.cachedCoverFit('a.jpg')).toMatch(/a\.jpg$/)
})

test('a picture that arrives after the cache was cleared goes, too', async () => {
  const late = held<string>()
  download.mockImplementationOnce(() => late.reply)
  await load('a.jpg')
  imgCache.clearImageCache()
  late.give('_doc/late.jpg')
  await settle()
  expect(files.remove).toHaveBeenCalledExactlyOnceWith('_doc/late.jpg')
  vi.advanceTimersByTime(SAVED_MS)
  expect(storage.get(KEY)).toBeNull()
})

test('two pictures load at a time, the others in the order of their requests', async () => {
  const [first, second] = [held<string>(), held<string>()]
  download.mockImplementationOnce(() => first.reply).mockImplementationOnce(() => second.reply)
  const urls = ['1', '2', '3', '4']
  const asked = () => download.mock.calls.map(([, url]) => url)
  await load(...urls)
  expect(asked()).toEqual(['1', '2'])

  second.give('')
  await settle()
  expect(asked()).toEqual(urls)
  expect(urls.map((url) => imgCache.imageCacheSrc(url) === url)).toEqual([true, false, false, false])
})

test('what cannot be loaded stays on the network, and is not asked for again until the cache is cleared', async () => {
  download.mockRejectedValueOnce(new PlatformError('downloadTo', 'status 404'))
  await load('gone')
  await load('gone')
  expect(download).toHaveBeenCalledOnce()

  imgCache.clearImageCache()
  await load('gone')
  expect(download).toHaveBeenCalledTimes(2)
})

test.each([
  { limit: '400 files', count: 401, size: 1, kept: 400 },
  { limit: '80 MB', count: 9, size: 10 * MB, kept: 8 },
])('beyond $limit the oldest go', async ({ count, size, kept }) => {
  setSize(size)
  for (let at = 0; at < count; at++) {
    await load(`${at}`)
    vi.advanceTimersByTime(1)
  }
  const [oldest] = download.mock.calls[0]
  expect(vi.mocked(files.remove).mock.calls).toEqual([[oldest]])
  expect(imgCache.getImageCacheStats()).toEqual({ count: kept, bytes: kept * size })
  expect(imgCache.imageCacheSrc('0')).toBe('0')
})

test('a picture that a list shows stays, though it is the oldest', async () => {
  setSize(30 * MB)
  await load('first')
  const shown = imgCache.imageCacheSrc('first')
  for (const url of ['second', 'third']) {
    vi.advanceTimersByTime(1)
    await load(url)
  }
  expect(imgCache.imageCacheSrc('first')).toBe(shown)
  expect(imgCache.imageCacheSrc('second')).toBe('second')
})

test('a cache full of shown pictures loads no new one, only to throw it away', async () => {
  setSize(40 * MB)
  await load('a', 'b')
  await load('a', 'b') // from now on lists show the copies
  download.mockClear()
  await load('new')
  expect(download).not.toHaveBeenCalled()
})

test('the next run of the app knows the copies that a screen full of pictures left', async () => {
  const write = vi.spyOn(storage, 'set')
  await load('a', 'b', 'c')
  vi.advanceTimersByTime(SAVED_MS)
  expect(write).toHaveBeenCalledOnce()

  vi.resetModules()
  const { imgCache: next } = await import('./imgCache')
  next.initImageCache()
  expect(next.getImageCacheStats().count).toBe(3)
  expect(next.imageCacheSrc('b')).toBe(imgCache.imageCacheSrc('b'))
})

test.each(['{"a":', '[1]', 'null', 7])('the stored index %j is taken as empty', async (saved) => {
  storage.set(KEY, saved)
  vi.resetModules()
  const { imgCache: next } = await import('./imgCache')
  next.initImageCache()
  expect(next.getImageCacheStats().count).toBe(0)
})

test('where nothing can be kept, every picture comes from the network', () => {
  vi.mocked(files.hasFolder).mockReturnValue(false)
  expect(imgCache.imageCacheSrc('a')).toBe('a')
  expect(download).not.toHaveBeenCalled()
})
