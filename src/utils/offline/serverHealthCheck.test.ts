/*
 * Runs the health check, the request layer and a page with secondary content together against a
 * fake server that logs requests. A request without a reply starts the polling, and the first
 * answer ends it and reloads the content. A refusal is an answer too, so it leads to neither.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as events from '@/platform/events'
import { fakeServer, ok, refused } from '@/testing/fakeServer'
import { http } from '@/utils/request'
import { MINUTE_MS } from '#shared/durations'
import { startServerHealthCheck } from './serverHealthCheck'
import { loadSecondary } from './loadSecondary'
import { networkState } from './networkState'

// The pages are mounted without a navigation stack, so they count as being in front; covered ones
// would not reload.
vi.mock('@/utils/page/isInFront', () => ({ isInFront: () => true }))

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

const Page = defineComponent({
  created() {
    void loadSecondary(this, () => http.get('/others'))
  },
  template: '<p />',
})

test('the health check backs off exponentially, and failed content is loaded once the server is back', async () => {
  startServerHealthCheck()
  let isGone = true
  const seen = fakeServer(() => (isGone ? 'no reply' : ok()))
  // Empties the log, so each assertion sees only the requests since the previous one.
  const paths = () => seen.splice(0).map(({ path }) => path.split('/').pop())
  const page = mount(Page)
  await flushPromises()
  expect(paths()).toEqual(['others'])
  await vi.advanceTimersByTimeAsync(MINUTE_MS)
  // The delays are 3, 6, 12 and 24 s. The next would be 48 s but is capped at 30, so that check
  // falls at 75 s, within the next step.
  expect(paths()).toEqual(['config', 'config', 'config', 'config']) // after 3, 9, 21 and 45 s

  isGone = false
  await vi.advanceTimersByTimeAsync(30_000)
  expect(paths()).toEqual(['config', 'others'])
  await vi.advanceTimersByTimeAsync(MINUTE_MS)
  expect([paths(), networkState.isOffline()]).toEqual([[], false])
  page.unmount()
})

test('content that the server refuses is not requested again', async () => {
  const seen = fakeServer(() => refused(404, '没有'))
  mount(Page)
  await flushPromises()
  events.emit('bz:page-show')
  await flushPromises()
  expect(seen).toHaveLength(1)
})
