import { expect, test } from 'vitest'
import * as storage from '@/platform/storage'
import { setToken } from '@/utils/login/session'
import { offlineCache } from '@/utils/offline/offlineCache'
import { privacy } from '@/utils/privacy'
import { cacheSizeKB, clearDeviceCache, sizeText } from './deviceCache'

test('clearing the cache keeps the login, the consent, drafts and unsent messages', () => {
  setToken('token')
  privacy.markAgreed()
  storage.set('post_local_draft_image_7', { title: '看展笔记' })
  storage.set('chat_unsent_7', { 1: '在吗' })
  const kept = storage.keys().sort()

  offlineCache.save('home', { list: ['甲'.repeat(2000)] })
  expect(cacheSizeKB()).toBeGreaterThan(4)
  clearDeviceCache()
  expect(storage.keys().sort()).toEqual(kept)
  expect(cacheSizeKB()).toBe(0)
})

test.each([
  [512, '512KB'],
  [1023.9, '1023KB'],
  [1024, '1.0M'],
  [1536, '1.5M'],
])('%d KB is shown as "%s"', (kilobytes, text) => {
  expect(sizeText(kilobytes)).toBe(text)
})
