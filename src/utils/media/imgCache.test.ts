/*
 * Drives the picture cache through its public functions, with mocked files and a fake clock. A
 * first request for a URL returns the URL itself and queues a download; once `settle` has let that
 * finish, a second request returns the local path and marks the copy as shown, which protects it
 * from eviction. Many tests therefore call `load` once to store a copy and again to show it. The
 * cache keeps its state in the module, so it is emptied before each test, and a restart of the app
 * is played by importing the module afresh.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { PlatformError } from '@/platform/errors'
import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { deferredReply } from '@/testing/fakeServer'
import { clientConfig } from '../clientConfig'
import { offlineCache } from '../offline/offlineCache'
import { imgCache } from './imgCache'

vi.mock('@/platform/files')
// Resolves at once, so that queued downloads start as soon as promises are flushed.
vi.mock('@/platform/idle', () => ({ afterStartup: async () => {} }))

const STORAGE_KEY = 'bz_img_cache_index_v1'
const MB = 1024 * 1024
const SAVE_DELAY_MS = 3000

const download = vi.mocked(files.downloadTo)
const setSize = (size: number) => vi.mocked(files.info).mockResolvedValue({ name: '', size, type: '' })
/**
 * Advancing by 0 ms flushes promise callbacks but leaves the delayed save of the index waiting.
 */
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
  // Empties the state left by the previous test. The mocks are cleared afterwards, so that the
  // file calls made here don't count in the test.
  imgCache.clearImageCache()
  vi.clearAllMocks()
})

test('a picture is downloaded once and then shown from the cache', async () => {
  // The default width of 176 CSS px times 3 gives 528 pixels; a width of 0 falls back to it, too.
  const address = `${clientConfig.static.domain}a.jpg?x-oss-process=image/resize,w_528/quality,q_85`
  expect([imgCache.cachedCover('a.jpg'), imgCache.cachedCover('a.jpg', 0)]).toEqual([address, address])
  await settle()

  expect(download).toHaveBeenCalledExactlyOnceWith(expect.any(String), address, expect.anything())
  expect(imgCache.cachedCover('a.jpg')).toBe(download.mock.calls[0][0])
  expect(imgCache.getImageCacheStats()).toEqual({ count: 1, bytes: 1000 })
})

test('a list saved for offline use before its pictures were cached shows the cached copies', async () => {
  offlineCache.save('home', [{ img: 'a.jpg' }, { img: 'b.jpg' }])
  await load('a.jpg')
  const kept = { img: download.mock.calls[0][0] }
  expect(offlineCache.read('home')?.payload).toEqual([kept, { img: 'b.jpg' }])
})

// A name is the hash, the URL's length in base 36 and the extension: 11 characters give `b`. An
// extension counts only before `?` or at the end, and `svg` isn't a known one, so it becomes
// `jpg`.
test.each([
  ['abc', '3772q3_3.jpg'],
  ['a.PNG?b.gif', expect.stringMatching(/_b\.png$/)],
  ['a.png/b.gif', expect.stringMatching(/_b\.gif$/)],
  ['a.svg', expect.stringMatching(/_5\.jpg$/)],
])('the copy of %s is named %s', async (url, name) => {
  await load(url)
  expect(imgCache.imageCacheSrc(url).replace('_doc/bz_img_cache/', '')).toEqual(name)
})

test.each(['', '/static/a.png', '_doc/a.png', 'blob:a', 'data:a'])('"%s" is not cached', (url) => {
  expect(imgCache.imageCacheSrc(url)).toBe(url)
  expect(download).not.toHaveBeenCalled()
})

test('a copy that the browser has evicted is downloaded again', async () => {
  await load('a', 'b')
  const [lost] = download.mock.calls[0]
  // The missing file drops `a` from the index, and as the URL is neither pending nor failed, the
  // same call queues it again.
  vi.mocked(files.exists).mockImplementation((path) => path !== lost)
  expect(['a', 'b'].map(imgCache.imageCacheSrc)).toEqual(['a', expect.stringMatching(/^_doc/)])
  await settle()
  expect(download.mock.calls.map(([, url]) => url)).toEqual(['a', 'b', 'a'])
})

test('a picture is requested for its shown height, or in its original size without one', () => {
  expect(imgCache.cachedCoverFit('a.jpg', 112)).toMatch(
    /a\.jpg\?x-oss-process=image\/resize,h_336\/quality,q_85$/,
  )
  expect(imgCache.cachedCoverFit('a.jpg')).toMatch(/a\.jpg$/)
})

test('a download that ends after the cache was cleared is removed', async () => {
  const late = deferredReply<string>()
  download.mockImplementationOnce(() => late.reply)
  await load('a.jpg')
  // Clearing also empties `pending`, by which the finished download sees that its file is no
  // longer wanted.
  imgCache.clearImageCache()
  late.give('_doc/late.jpg')
  await settle()
  expect(files.remove).toHaveBeenCalledExactlyOnceWith('_doc/late.jpg')
  vi.advanceTimersByTime(SAVE_DELAY_MS)
  expect(storage.get(STORAGE_KEY)).toBeNull()
})

test('two pictures download at a time, the others wait in order', async () => {
  const [first, second] = [deferredReply<string>(), deferredReply<string>()]
  download.mockImplementationOnce(() => first.reply).mockImplementationOnce(() => second.reply)
  const urls = ['1', '2', '3', '4']
  const requested = () => download.mock.calls.map(([, url]) => url)
  await load(...urls)
  expect(requested()).toEqual(['1', '2'])

  // The free slot takes `3` and, when that ends, `4`. The first download never replies, so only
  // `1` still returns its own URL.
  second.give('')
  await settle()
  expect(requested()).toEqual(urls)
  expect(urls.map((url) => imgCache.imageCacheSrc(url) === url)).toEqual([true, false, false, false])
})

test('a failed download is not retried until the cache is cleared', async () => {
  download.mockRejectedValueOnce(new PlatformError('downloadTo', 'status 404'))
  await load('gone')
  await load('gone')
  expect(download).toHaveBeenCalledOnce()

  imgCache.clearImageCache()
  await load('gone')
  expect(download).toHaveBeenCalledTimes(2)
})

// 401 files of one byte exceed only the count; 9 files of 10 MB make 90 MB, and removing one
// leaves exactly 80 MB, which is allowed.
test.each([
  { limit: '400 files', count: 401, size: 1, kept: 400 },
  { limit: '80 MB', count: 9, size: 10 * MB, kept: 8 },
])('above $limit the oldest copies are evicted', async ({ count, size, kept }) => {
  setSize(size)
  for (let at = 0; at < count; at++) {
    await load(`${at}`)
    // Gives each copy a later download time, by which eviction sorts.
    vi.advanceTimersByTime(1)
  }
  const [oldest] = download.mock.calls[0]
  expect(vi.mocked(files.remove).mock.calls).toEqual([[oldest]])
  expect(imgCache.getImageCacheStats()).toEqual({ count: kept, bytes: kept * size })
  expect(imgCache.imageCacheSrc('0')).toBe('0')
})

test('a copy that a list shows is not evicted, even if it is the oldest', async () => {
  setSize(30 * MB)
  await load('first')
  // This second request marks the copy as shown. The third picture then brings the total to 90 MB,
  // and `second` is the oldest copy that may go.
  const shown = imgCache.imageCacheSrc('first')
  for (const url of ['second', 'third']) {
    vi.advanceTimersByTime(1)
    await load(url)
  }
  expect(imgCache.imageCacheSrc('first')).toBe(shown)
  expect(imgCache.imageCacheSrc('second')).toBe('second')
})

test('while lists show all copies in a full cache, nothing new is downloaded', async () => {
  // Two copies fill the 80 MB exactly: nothing is evicted, but there is no room for a third, so
  // the queue is dropped.
  setSize(40 * MB)
  await load('a', 'b')
  await load('a', 'b') // from now on lists show the copies
  download.mockClear()
  await load('new')
  expect(download).not.toHaveBeenCalled()
})

test('the index of several downloads is saved once, and read at the next start', async () => {
  const write = vi.spyOn(storage, 'set')
  await load('a', 'b', 'c')
  vi.advanceTimersByTime(SAVE_DELAY_MS)
  expect(write).toHaveBeenCalledOnce()

  // A fresh module starts with an empty index, so what it finds must come from storage.
  vi.resetModules()
  const { imgCache: next } = await import('./imgCache')
  next.initImageCache()
  expect(next.getImageCacheStats().count).toBe(3)
  expect(next.imageCacheSrc('b')).toBe(imgCache.imageCacheSrc('b'))
})

// The cut-off text fails to parse, `[1]` has an entry without a file name, and `null` and 7 have
// no entries.
test.each(['{"a":', '[1]', 'null', 7])('the invalid index %j is read as empty', async (saved) => {
  storage.set(STORAGE_KEY, saved)
  vi.resetModules()
  const { imgCache: next } = await import('./imgCache')
  next.initImageCache()
  expect(next.getImageCacheStats().count).toBe(0)
})

test('without a document folder, pictures come from the network', () => {
  vi.mocked(files.hasFolder).mockReturnValue(false)
  expect(imgCache.imageCacheSrc('a')).toBe('a')
  expect(download).not.toHaveBeenCalled()
})
