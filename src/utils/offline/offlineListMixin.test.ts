/*
 * Mounts a minimal list page with the mixin and drives it through the shared `networkState`: a
 * test reports a failed request or changes the device's network type, calls the mixin's methods as
 * a page would, then reports a reply with `markOnline`. Reloads are deferred by a timer, so timers
 * have to run before `loads` shows them. The page's reload only counts calls and brings no rows,
 * so rows come from the test itself or from the cache.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { PlatformError } from '@/platform/errors'
import * as events from '@/platform/events'
import * as navigation from '@/platform/navigation'
import * as network from '@/platform/network'
import { MINUTE_MS } from '#shared/durations'
import { networkState } from './networkState'
import { offlineCache, SLOW_LOAD_MS } from './offlineCache'
import { offlineListMixin } from './offlineListMixin'

// `spy` keeps the real functions, so only the calls that a test overrides behave differently.
vi.mock('@/platform/network', { spy: true })
vi.mock('@/platform/navigation', { spy: true })

const Page = defineComponent({
  mixins: [offlineListMixin],
  data: () => ({
    postList: [] as { id: number }[],
    page: 1,
    hasMore: false,
    loads: 0,
    isFiltered: false,
    _exitRefreshAt: 0,
  }),
  methods: {
    offlineCacheKey: () => 'home_v1',
    isCachedList(): boolean {
      return !this.isFiltered
    },
    reloadForOfflineRetry(): void {
      this.loads += 1
    },
  },
  render: () => null,
})

/**
 * A request without a reply. It says nothing about the device, whose network type is set
 * separately by `setDevice`.
 */
const failRequest = () => networkState.reportRequestFail(new PlatformError('request', 'timeout'))
const setDevice = (type: string) => vi.mocked(network.networkType).mockResolvedValue(type)
let page: ReturnType<typeof openPage>
let now = Date.now()

function openPage() {
  return mount(Page, { global: { mocks: { $page: {} } } })
}

beforeEach(() => {
  vi.useFakeTimers({ now: (now += MINUTE_MS) }) // past the minimum time between two reconnects
  localStorage.clear()
  setDevice('wifi')
  // `networkState` outlives each test, so it is reset before the page mounts and copies its
  // offline flag.
  networkState.markOnline()
  page = openPage()
})
afterEach(() => page.unmount())

test('the cached first screen is shown when the server fails, and reloaded when it is back', async () => {
  offlineCache.save('home_v1', { list: [{ id: 1 }], page: 1, hasMore: true })
  failRequest()
  expect(await page.vm.handleLoadError()).toBe(true)
  expect(page.vm.$data).toMatchObject({
    postList: [{ id: 1 }],
    offlineRendering: true,
    offlineBlocked: false,
  })

  failRequest()
  networkState.markOnline()
  vi.runAllTimers()
  // `page` is 0 because `resetOfflinePaging` runs before the reload, which here doesn't load a
  // first page.
  expect(page.vm.$data).toMatchObject({ loads: 1, page: 0, hasMore: true, offlineRendering: false })

  failRequest() // the reload fails: the next reply triggers another one
  // The cached row is still shown and `offlineUpdatedAt` is still set, so `applyOfflineFallback`
  // only marks the list for another reload.
  await page.vm.handleLoadError()
  failRequest()
  await networkState.probeNetwork() // the device is online, which says nothing about the server
  vi.advanceTimersByTime(10_000)
  expect(page.vm.loads).toBe(1)
  networkState.markOnline()
  vi.runAllTimers()
  expect(page.vm.loads).toBe(2)
})

test.each([
  { device: 'none', type: 'network' },
  { device: 'wifi', type: 'error' },
])('without a cached screen, a device on "$device" shows the state "$type"', async ({ device, type }) => {
  failRequest()
  setDevice(device)
  // With `none`, `checkOfflineBlock` already settles the state as `network`. With `wifi` it
  // returns false, and the recently failed request leads to `error`.
  expect(await page.vm.handleLoadError()).toBe(true)
  expect(page.vm.$data).toMatchObject({ offlineBlocked: true, offlineStateType: type })

  failRequest()
  networkState.markOnline()
  vi.runAllTimers()
  expect(page.vm.$data).toMatchObject({ offlineBlocked: false, loads: 1 })
})

test('without a reply for a while, the cached first screen appears, but only while the page opens', async () => {
  const waitForReply = async () => {
    // Replies 1 ms after the cache timer, at 3001 ms instead of 3000, so the timer fires before
    // `showCacheIfSlow` clears it. The load sets no rows, so any that appear come from the cache.
    const load = new Promise<void>((resolve) => setTimeout(resolve, SLOW_LOAD_MS + 1))
    const shown = page.vm.showCacheIfSlow(() => load)
    await vi.advanceTimersByTimeAsync(SLOW_LOAD_MS + 1)
    await shown
    return page.vm.postList
  }
  offlineCache.save('home_v1', { list: [{ id: 1 }, { id: 2 }] })
  page.vm.isFiltered = true
  expect(await waitForReply()).toEqual([])
  page.vm.isFiltered = false
  expect(await waitForReply()).toEqual([{ id: 1 }, { id: 2 }])

  page.vm.postList = [{ id: 1 }]
  // Writes the shortened list without setting `hasServerData`, which is left to
  // `saveOfflineCache`.
  page.vm.updateOfflineCache() // after a deletion
  page.unmount()
  // Only a new page can show the cache again, as the old one already has rows.
  page = openPage()
  expect(await waitForReply()).toEqual([{ id: 1 }])

  page.vm.saveOfflineCache() // after a reply from the server
  page.vm.postList = []
  // The list is empty and the cache still holds a row, but `hasServerData` now keeps
  // `showOfflineCache` from using it.
  expect(await waitForReply()).toEqual([])
})

test('an error reply from the server is left to the page', async () => {
  // The device is on wifi and no failed request was reported, so neither check in
  // `handleLoadError` applies.
  expect(await page.vm.handleLoadError()).toBe(false)
  expect(page.vm.offlineBlocked).toBe(false)
})

test('a list that is already shown stays when the device is offline', async () => {
  page.vm.postList = [{ id: 5 }]
  setDevice('none')
  expect(await page.vm.checkOfflineBlock()).toBe(true)
  expect(page.vm.$data).toMatchObject({
    postList: [{ id: 5 }],
    offlineBlocked: false,
    offlineRendering: false,
  })
})

test('once the server has replied, a failure leaves the page as it is, and missing rows load at the reconnect', async () => {
  offlineCache.save('home_v1', { list: [{ id: 1 }] })
  page.vm.saveOfflineCache(true)
  // The order matters, because `loads` isn't reset: the filled list must leave it at 0 before the
  // empty one raises it to 1.
  for (const postList of [[{ id: 5 }], []]) {
    page.vm.postList = postList
    failRequest()
    expect(await page.vm.handleLoadError()).toBe(true)
    expect(page.vm.$data).toMatchObject({ postList, offlineBlocked: false })
    networkState.markOnline()
    vi.runAllTimers()
    // Passes the minimum time between two reconnects, so that the one in the next round counts.
    vi.advanceTimersByTime(MINUTE_MS)
    expect(page.vm.loads).toBe(postList.length ? 0 : 1)
  }
})

test('only the first page of a list is cached, unless the list was refreshed', () => {
  const save = (data: object, force?: boolean) => {
    Object.assign(page.vm, data)
    page.vm.saveOfflineCache(force)
    return offlineCache.read('home_v1')?.payload.list
  }
  expect(save({ postList: [{ id: 1 }], page: 1 })).toEqual([{ id: 1 }])
  expect(save({ postList: [{ id: 2 }], page: 2 })).toEqual([{ id: 1 }])
  // `force` would allow page 2 to be saved, but the app was left less than 8 seconds ago, so the
  // old record stays.
  expect(save({ _exitRefreshAt: Date.now() }, true)).toEqual([{ id: 1 }])
  expect(save({ _exitRefreshAt: 0 }, true)).toEqual([{ id: 2 }])
})

test('a cached list that was refreshed is not loaded again when the page is shown', async () => {
  offlineCache.save('home_v1', { list: [{ id: 1 }], page: 1, hasMore: true })
  failRequest()
  await page.vm.handleLoadError()
  networkState.markOnline()
  // Comes after the reconnect but before its deferred reload, which then finds `offlineRendering`
  // false and does nothing. The same holds for the page being shown.
  page.vm.saveOfflineCache(true)
  events.emit('bz:page-show')
  vi.runAllTimers()
  expect(page.vm.loads).toBe(0)
})

test('a cached list that is scrolled down stays until the page is shown again at its top', async () => {
  document.body.innerHTML = '<div class="scroll-area"><div class="pull-to-refresh"></div></div>'
  const area = document.querySelector('.scroll-area')!
  offlineCache.save('home_v1', { list: [{ id: 1 }], page: 1, hasMore: true })
  failRequest()
  await page.vm.handleLoadError()
  area.scrollTop = 900
  networkState.markOnline()
  vi.runAllTimers()
  // The skipped reload leaves `offlineRendering` set, which lets the later `bz:page-show` make up
  // for it.
  expect(page.vm.loads).toBe(0)

  area.scrollTop = 0
  events.emit('bz:page-show')
  vi.runAllTimers()
  expect(page.vm.loads).toBe(1)
  area.remove()
})

test('a covered page reloads when it is in front again', async () => {
  setDevice('none')
  await page.vm.checkOfflineBlock()
  // Another page on the stack covers this one, so the reconnect passes it by. No second reconnect
  // follows: `bz:page-show` alone triggers the reload below.
  vi.mocked(navigation.pages).mockReturnValue([{} as navigation.PageHandle])
  networkState.markOnline()
  expect(page.vm.loads).toBe(0)

  vi.mocked(navigation.pages).mockReturnValue([])
  events.emit('bz:page-show')
  vi.runAllTimers()
  expect(page.vm.loads).toBe(1)
})
