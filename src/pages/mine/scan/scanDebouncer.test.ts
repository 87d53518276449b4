/*
 * Steps a fake clock through the debouncer's states; `after` advances the time and then reads a
 * code, as a camera would.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { MINUTE_MS } from '#shared/durations'
import { ScanDebouncer } from './scanDebouncer'

beforeEach(() => void vi.useFakeTimers())

test('a handled code counts as new after 2 s out of the view of the running camera', () => {
  const debouncer = new ScanDebouncer()
  const after = (ms: number, text = 'ticket'): boolean => {
    vi.advanceTimersByTime(ms)
    return debouncer.isNew(text)
  }
  expect(after(0)).toBe(true)
  debouncer.handle('ticket')
  // Each reading of the handled code restarts the wait, so two gaps of 1900 ms don't add up to
  // 2000.
  expect([after(1900), after(1900), after(0, 'next')]).toEqual([false, false, true])
  expect(after(2000)).toBe(true)

  debouncer.handle('ticket')
  vi.advanceTimersByTime(MINUTE_MS) // the camera was off
  debouncer.cameraStarts()
  expect([after(200), after(2000)]).toEqual([false, true])

  debouncer.handle('ticket')
  debouncer.forget()
  expect(after(0)).toBe(true)
})
