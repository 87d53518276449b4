import { beforeEach, expect, test, vi } from 'vitest'
import * as storage from '@/platform/storage'
import { DAY_MS } from '#shared/durations'
import { offlineCache } from './offlineCache'

const OVERHEAD = JSON.stringify({ v: 1, ts: Date.now(), payload: '' }).length

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
})

test('a record of 204,800 bytes is kept; a larger one leaves the older record', () => {
  const fitting = 'x'.repeat(102400 - OVERHEAD)
  expect(offlineCache.save('list', fitting)).toBe(true)
  expect(offlineCache.save('list', `${fitting}x`)).toBe(false)
  expect(offlineCache.read('list')?.payload).toBe(fitting)
})

test('a record counts for 7 days unless the reader takes any age', () => {
  offlineCache.save('list', [1])
  vi.advanceTimersByTime(8 * DAY_MS)
  expect(offlineCache.read('list')).toBeNull()
  expect(offlineCache.read('list', { maxAge: 0 })).toMatchObject({ payload: [1], age: 8 * DAY_MS })
})

test.each(['{"v":2,"ts":1,"payload":[]}', '{"v":1,"payload":[]}', '{"v":1', 'null'])(
  'the stored text %s is no record',
  (text) => {
    storage.set('bz_offline_cache_list', text)
    expect(offlineCache.read('list', { maxAge: 0 })).toBeNull()
  },
)

test('on a full store the oldest pages make room for the login', () => {
  for (const key of ['first', 'second', 'third']) {
    offlineCache.save(key, key)
    vi.advanceTimersByTime(1000)
  }
  const setItem = (key: string, value: string) => {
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

test('clearing spares what is not an offline page', () => {
  offlineCache.save('list', [1])
  storage.set('token', 'abc')
  offlineCache.clearAll()
  expect(storage.keys()).toEqual(['token'])
})
