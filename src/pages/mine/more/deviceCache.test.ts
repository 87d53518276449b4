/*
 * Checks what counts as cache, what clearing it removes and how its size is written. Storage
 * entries and saved files are tested separately, each by comparing the state before and after
 * `clearDeviceCache`.
 */
import { afterEach, expect, test, vi } from 'vitest'
import * as files from '@/platform/files'
import * as documents from '@/platform/serviceWorker/documents'
import * as storage from '@/platform/storage'
import { setToken } from '@/utils/login/session'
import { offlineCache } from '@/utils/offline/offlineCache'
import { privacy } from '@/utils/privacy'
import { MINUTE_MS } from '#shared/durations'
import { cacheSizeKB, clearDeviceCache, cacheSizeText } from './deviceCache'

// With `spy`, the module keeps its real functions until a test replaces their results.
vi.mock('@/platform/serviceWorker/documents', { spy: true })

// Restores the clock even if a test fails while `Date` is faked.
afterEach(() => void vi.useRealTimers())

test('clearing the cache keeps the login, the consent, drafts and unsent messages', async () => {
  setToken('token')
  privacy.markAgreed()
  storage.set('post_local_draft_image_7', { title: '看展笔记' })
  storage.set('chat_unsent_7', { 1: '在吗' })
  // Sorted on both sides, since the order of the keys doesn't matter.
  const kept = storage.keys().sort()

  offlineCache.save('home', { list: ['甲'.repeat(2000)] })
  expect(await cacheSizeKB()).toBeGreaterThan(4)
  clearDeviceCache()
  expect(storage.keys().sort()).toEqual(kept)
  expect(await cacheSizeKB()).toBe(0)
})

test('files that an earlier run of the app left behind are counted and removed, except those of drafts', async () => {
  vi.stubGlobal('navigator', { ...navigator, serviceWorker: { controller: {} } })
  const film = new File([new Uint8Array(3 * 1024)], 'a.mp4')
  vi.mocked(documents.write).mockResolvedValue()
  vi.mocked(documents.read).mockResolvedValue(film)
  vi.mocked(documents.remove).mockResolvedValue()

  // Puts the clock a minute before this page's time origin, the limit that `leftovers` uses, so
  // the next two files seem to come from an earlier run.
  vi.useFakeTimers({ toFake: ['Date'], now: performance.timeOrigin - MINUTE_MS })
  const left = await files.save(film)
  const ofDraft = await files.save(film)
  storage.set('post_local_draft_video_7', { video: ofDraft })
  vi.useRealTimers()
  const inUse = await files.save(film)

  // Three files of 3 KB exist, but only `left` counts: a draft mentions the second, and the third
  // was saved after the page started.
  expect(await cacheSizeKB()).toBe(3)
  clearDeviceCache()
  expect([left, ofDraft, inUse].map(files.exists)).toEqual([false, true, true])
  expect(await cacheSizeKB()).toBe(0)
})

// Kilobytes are rounded down, so 1023.9 doesn't become "1024KB".
test.each([
  [512, '512KB'],
  [1023.9, '1023KB'],
  [1024, '1.0M'],
  [1536, '1.5M'],
])('%d KB is shown as "%s"', (kilobytes, text) => {
  expect(cacheSizeText(kilobytes)).toBe(text)
})
