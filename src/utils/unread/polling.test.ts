import { expect, test, vi } from 'vitest'
import * as events from '@/platform/events'
import { setToken, setUserInfo } from '@/utils/login/session'
import { startUnreadPolling, stopUnreadPolling } from './polling'

test('polls every ten seconds, but never while the app is hidden', () => {
  vi.useFakeTimers()
  setToken('token')
  setUserInfo({ userId: 1 })
  const poll = vi.fn()
  events.on('bz:unread-poll', poll)
  const visibility = vi.spyOn(document, 'visibilityState', 'get')
  const setVisibility = (state: DocumentVisibilityState) => {
    visibility.mockReturnValue(state)
    document.dispatchEvent(new Event('visibilitychange'))
  }

  startUnreadPolling()
  startUnreadPolling()
  vi.advanceTimersByTime(10_000)
  expect(poll).toHaveBeenCalledTimes(1)

  setVisibility('hidden')
  vi.advanceTimersByTime(30_000)
  expect(poll).toHaveBeenCalledTimes(1)
  setVisibility('visible')
  expect(poll).toHaveBeenCalledTimes(2)

  stopUnreadPolling()
  setVisibility('visible')
  vi.advanceTimersByTime(30_000)
  expect(poll).toHaveBeenCalledTimes(2)
})
