/*
 * Checks the storage wrapper against the browser's `localStorage` in three states: working,
 * blocked and full. The fallback in memory is module state, so it must be emptied between tests
 * too.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { restart } from './runtime'
import * as storage from './storage'

beforeEach(() => {
  // Also empties the fallback; the next line removes entries without the app's prefix.
  storage.clear()
  localStorage.clear()
})

test.each([[true], [1251], ['1251'], ['{"a":1}'], [['a', 1]], [{ ts: 1, data: { list: [] } }]])(
  '%j keeps its type',
  (value) => {
    storage.set('key', value)
    expect(storage.get('key')).toEqual(value)
  },
)

test('keys and clear only touch the entries of this app', () => {
  localStorage.setItem('other', '1')
  storage.set('draft_1', 'a')
  expect(storage.keys()).toEqual(['draft_1'])

  storage.clear()
  expect(Object.keys(localStorage)).toEqual(['other'])
})

test('if the browser blocks its storage, values last until the app ends, also across its own restart', async () => {
  // Reading the property itself throws, so every value goes to the fallback.
  const blocked = vi.spyOn(window, 'localStorage', 'get').mockImplementation(() => {
    throw new DOMException('denied', 'SecurityError')
  })
  storage.set('mode', 'agreed')
  storage.set('token', 'abc')
  storage.remove('token')
  expect(storage.keys()).toEqual(['mode'])
  expect(storage.get('mode')).toBe('agreed')

  const reload = vi.spyOn(location, 'reload').mockImplementation(() => {})
  restart()
  // The fresh module starts with an empty fallback and can know "mode" only from `history.state`.
  vi.resetModules()
  const next = await import('./storage')
  expect(next.get('mode')).toBe('agreed')
  reload.mockRestore()
  blocked.mockRestore()
})

test('a full store evicts records that can be loaded again until the login fits', () => {
  const full = new DOMException('full', 'QuotaExceededError')
  const store = localStorage
  const setItem = (key: string, value: string) => {
    // Room for three entries; the fourth write fails.
    if (store.length >= 3) throw full
    store.setItem(key, value)
  }
  vi.stubGlobal(
    'localStorage',
    new Proxy(store, {
      // Storage methods must be called on the real object, not on the proxy.
      get: (_, name) => (name === 'setItem' ? setItem : Reflect.get(store, name).bind(store)),
    }),
  )
  const pages = ['page_old', 'page_new']
  pages.forEach((key) => storage.set(key, 'x'))
  storage.set('draft', 'mine')
  storage.onQuotaExceeded(() => {
    const oldest = pages.shift()
    if (oldest) storage.remove(oldest)
    return Boolean(oldest)
  })

  // Evicts "page_old" and tries again; "user" then costs "page_new", and for "more" nothing is
  // left to evict.
  storage.set('token', 'abc')
  expect(storage.keys().sort()).toEqual(['draft', 'page_new', 'token'])

  storage.set('user', 'me')
  expect(() => storage.set('more', 1)).toThrow(full)
  expect(storage.keys().sort()).toEqual(['draft', 'token', 'user'])

  storage.setWithFallback('more', 1)
  expect([storage.get('more'), storage.keys().includes('more')]).toEqual([1, true])
  storage.remove('draft')
  // With a slot free, the value moves to the browser's storage. The fallback copy must go, because
  // reads prefer it and would still return 1.
  storage.set('more', 2)
  expect([storage.get('more'), storage.keys().sort()]).toEqual([2, ['more', 'token', 'user']])
})
