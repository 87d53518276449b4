/*
 * Mounts a component that calls `reactiveNow` while rendering, and drives it with fake time and a
 * mocked visibility state. The rendered text shows whether a tick reached Vue, and the timer count
 * whether the interval was cleared.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { timeAgo } from '#shared/date'
import { HOUR_MS, MINUTE_MS } from '#shared/durations'
import { reactiveNow } from './reactiveNow'

const WRITTEN = new Date('2026-03-10T12:00:00+08:00')

test('relative times are updated as time passes, and no timer runs while the app is hidden', async () => {
  vi.useFakeTimers({ now: WRITTEN })
  const visibility = vi.spyOn(document, 'visibilityState', 'get')
  const setVisibility = async (state: DocumentVisibilityState) => {
    visibility.mockReturnValue(state)
    document.dispatchEvent(new Event('visibilitychange'))
    await vi.advanceTimersByTimeAsync(0)
  }
  const row = mount({
    methods: { ago: () => timeAgo(WRITTEN, reactiveNow(), 7) },
    template: '<p>{{ ago() }}</p>',
  })
  expect(row.text()).toBe('刚刚')
  await vi.advanceTimersByTimeAsync(3 * MINUTE_MS)
  expect(row.text()).toBe('3分钟前')

  const timers = vi.getTimerCount()
  await setVisibility('hidden')
  expect(vi.getTimerCount()).toBe(timers - 1)
  // This moves the clock without firing timers, so only the tick on becoming visible can update
  // the text.
  vi.setSystemTime(WRITTEN.getTime() + HOUR_MS)
  await setVisibility('visible')
  expect(row.text()).toBe('1小时前')
  vi.useRealTimers()
})
