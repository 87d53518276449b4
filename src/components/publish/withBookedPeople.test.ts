/*
 * Checks with fake timers when `withBookedPeople` shows and hides its loading box, for a fast and
 * a slow reply.
 */
import { expect, test, vi } from 'vitest'
import { qiyehaoApi } from '@/api/qiyehao'
import * as dialogs from '@/platform/dialogs'
import * as events from '@/platform/events'
import { BOOKED_EFFECTS, withBookedPeople } from './withBookedPeople'

test('a loading box shows while the number of bookings is slow to load', async () => {
  vi.useFakeTimers()
  const hide = vi.fn()
  const show = vi.spyOn(dialogs, 'showLoadingIfIdle').mockReturnValue(hide)
  const load = vi.spyOn(qiyehaoApi, 'countBookedPeople')
  const ask = (replyMs: number) => {
    load.mockImplementation(
      () => new Promise((resolve) => setTimeout(() => resolve({ data: 2 } as never), replyMs)),
    )
    return withBookedPeople({ content: '确定删除吗？' }, 7, BOOKED_EFFECTS.delete)
  }
  // The reply after 100 ms comes before the 300 ms delay is over, so the timer is cleared and no
  // box appears.
  const fast = ask(100)
  await vi.advanceTimersByTimeAsync(1000)
  expect((await fast).content).toMatch(/^已有2人预订.*确定删除吗？$/)
  expect(show).not.toHaveBeenCalled()

  const slow = ask(2000)
  await vi.advanceTimersByTimeAsync(1000)
  expect([show.mock.calls.length, hide.mock.calls.length]).toEqual([1, 0])
  events.emit('bz:page-show') // the user has gone back
  // Checked before the reply arrives at 2000 ms, because the `finally` block then calls `hide`
  // once more.
  expect(hide).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(1000)
  await slow
  vi.useRealTimers()
})
