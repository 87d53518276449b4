import { beforeEach, expect, test, vi } from 'vitest'
import { MINUTE_MS } from '#shared/durations'
import { ScanDebouncer } from './scanDebouncer'

beforeEach(() => void vi.useFakeTimers())

test('a handled code counts again once the running camera has missed it for 2 s', () => {
  const sight = new ScanDebouncer()
  const after = (ms: number, text = 'ticket'): boolean => {
    vi.advanceTimersByTime(ms)
    return sight.isNew(text)
  }
  expect(after(0)).toBe(true)
  sight.handle('ticket')
  expect([after(1900), after(1900), after(0, 'next')]).toEqual([false, false, true])
  expect(after(2000)).toBe(true)

  sight.handle('ticket')
  vi.advanceTimersByTime(MINUTE_MS) // the camera was off
  sight.cameraStarts()
  expect([after(200), after(2000)]).toEqual([false, true])

  sight.handle('ticket')
  sight.forget()
  expect(after(0)).toBe(true)
})
