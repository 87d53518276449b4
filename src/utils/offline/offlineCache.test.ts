/*
 * Saves and reads through the real cache over an emptied `localStorage`, with a fake clock so that
 * ages are exact. Keys given to `offlineCache` have no prefix, while those seen through `storage`
 * do, which tells offline records from other entries such as `token`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as storage from '@/platform/storage'
import { DAY_MS } from '#shared/durations'
import { offlineCache } from './offlineCache'

/**
 * Length of the JSON around a string payload, its quotes included. `fitting` thus gives a text of
 * exactly 102,400 characters, counted as 204,800 bytes; one more `x` makes it 204,802.
 */
const OVERHEAD = JSON.stringify({ v: 1, ts: Date.now(), payload: '' }).length

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
})

test('a record of up to 204,800 bytes is saved; a larger one leaves the previous record in place', () => {
  const fitting = 'x'.repeat(102400 - OVERHEAD)
  expect(offlineCache.save('list', fitting)).toBe(true)
  expect(offlineCache.save('list', `${fitting}x`)).toBe(false)
  expect(offlineCache.read('list')?.payload).toBe(fitting)
})

test('a record expires after 7 days, unless `maxAge` is 0', () => {
  offlineCache.save('list', [1])
  vi.advanceTimersByTime(8 * DAY_MS)
  expect(offlineCache.read('list')).toBeNull()
  expect(offlineCache.read('list', { maxAge: 0 })).toMatchObject({ payload: [1], age: 8 * DAY_MS })
})

test.each(['{"v":2,"ts":1,"payload":[]}', '{"v":1,"payload":[]}', '{"v":1', 'null'])(
  'the invalid record %s is ignored',
  (text) => {
    storage.set('bz_offline_cache_list', text)
    // Without an age limit, expiry can't be the reason for the null.
    expect(offlineCache.read('list', { maxAge: 0 })).toBeNull()
  },
)

test('when the storage is full, the oldest records are removed to make room for the login', () => {
  for (const key of ['first', 'second', 'third']) {
    offlineCache.save(key, key)
    vi.advanceTimersByTime(1000)
  }
  const setItem = (key: string, value: string) => {
    // Writes fail until `second` is gone: removing `first` isn't enough, so `removeOldest` has to
    // run twice, and `third` survives.
    if (offlineCache.read('second')) throw new DOMException('full', 'QuotaExceededError')
    store.setItem(key, value)
  }
  const store = localStorage
  vi.stubGlobal(
    'localStorage',
    new Proxy(store, {
      get: (_, name) => (name === 'setItem' ? setItem : Reflect.get(store, name).bind?.(store)),
    }),
  )

  storage.set('token', 'abc')
  expect(storage.keys().sort()).toEqual(['bz_offline_cache_third', 'token'])
  vi.unstubAllGlobals()
})

test('`clearAll` removes offline records only', () => {
  offlineCache.save('list', [1])
  storage.set('token', 'abc')
  offlineCache.clearAll()
  expect(storage.keys()).toEqual(['token'])
})
