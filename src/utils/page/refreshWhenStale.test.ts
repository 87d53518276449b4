/*
 * Mounts a small component that registers `refreshWhenStale`, then emits the page-show event at
 * chosen times and counts the calls of `refresh`. The clock, the stack of open pages and the
 * replies to requests are all set by the tests, and the component stops listening when it is
 * unmounted.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import * as events from '@/platform/events'
import * as navigation from '@/platform/navigation'
import { fakeServer, ok } from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import { networkState } from '@/utils/offline/networkState'
import { http } from '@/utils/request'
import { onUnmount } from './onUnmount'
import { refreshWhenStale } from './refreshWhenStale'

const refresh = vi.fn<() => unknown>()

const Page = {
  created(this: any) {
    onUnmount(this, refreshWhenStale(this, refresh))
  },
  template: '<p />',
}

/**
 * Returns the calls caused by this visit alone. `mockClear` drops the counted calls but keeps the
 * implementation, which the test with a failing request needs. The fixed offset makes the times
 * independent of the machine's time zone.
 */
async function comeBackAt(time: string): Promise<number> {
  refresh.mockClear()
  vi.setSystemTime(new Date(`${time}+08:00`))
  events.emit('bz:page-show')
  await flushPromises()
  return refresh.mock.calls.length
}

beforeEach(() => {
  refresh.mockReset()
  vi.setSystemTime(new Date('2026-03-10T23:40:00+08:00'))
})

// Midnight refreshes after only 20 minutes and restarts the hour: 00:59:59 is 59 min 58 s after
// 00:00:01, and 01:00:02 is just over an hour after it.
test('refreshes after midnight in China or after an hour, not each time the page is shown', async () => {
  const page = mount(Page)
  expect(await comeBackAt('2026-03-10T23:59:59')).toBe(0)
  expect(await comeBackAt('2026-03-11T00:00:01')).toBe(1)
  expect(await comeBackAt('2026-03-11T00:59:59')).toBe(0)
  expect(await comeBackAt('2026-03-11T01:00:02')).toBe(1)
  page.unmount()
  expect(await comeBackAt('2026-03-12T08:00:00')).toBe(0)
})

test('a covered page waits until it is shown again', async () => {
  const $page = {} as navigation.PageHandle
  const pages = vi.spyOn(navigation, 'pages').mockReturnValue([$page, {} as navigation.PageHandle])
  const page = mount(Page, { global: { mocks: { $page } } })
  expect(await comeBackAt('2026-03-11T08:00:00')).toBe(0)
  // The skipped check didn't record a refresh, so the content still counts as stale a minute
  // later.
  pages.mockReturnValue([$page])
  expect(await comeBackAt('2026-03-11T08:01:00')).toBe(1)
  page.unmount()
})

test('a failed refresh shows no toast, and is retried when the page is shown again', async () => {
  let isDown = true
  fakeServer(() => (isDown ? 'no reply' : ok()))
  refresh.mockImplementation(() => http.get('/open/home/list'))
  // Would show the offline toast at once if the request weren't made quietly.
  const stop = networkState.subscribe((offline) => offline && networkState.notifyOffline())
  const page = mount(Page)
  expect(await comeBackAt('2026-03-11T08:00:00')).toBe(1)
  expect([networkState.isOffline(), await shownToast()]).toEqual([true, ''])
  stop()
  isDown = false
  // Ten seconds later the content is still stale, because the network error restored the earlier
  // refresh time.
  expect(await comeBackAt('2026-03-11T08:00:10')).toBe(1)
  expect(await comeBackAt('2026-03-11T08:00:20')).toBe(0)
  page.unmount()
})
