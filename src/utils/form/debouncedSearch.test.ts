/*
 * Drives a debounced search with fake timers and with replies that the test gives by hand, so that
 * it decides which of two overlapping requests ends first.
 */
import { expect, test, vi } from 'vitest'
import { deferredReply } from '@/testing/fakeServer'
import { debouncedSearch } from './debouncedSearch'

test('the latest text is searched after the debounce, and late replies to older ones are dropped', async () => {
  vi.useFakeTimers()
  const answers: Record<string, ReturnType<typeof deferredReply<string[]>>> = {
    林: deferredReply(),
    林小: deferredReply(),
  }
  const asked: string[] = []
  const shown = vi.fn()
  const search = debouncedSearch(
    (text) => {
      asked.push(text)
      return answers[text].reply
    },
    shown,
    vi.fn(),
  )

  search.type('木')
  // Replaces the pending timer of "木", so that text is never searched.
  search.type('林')
  vi.advanceTimersByTime(300)
  search.type('林小 ')
  vi.advanceTimersByTime(300)
  expect(asked).toEqual(['林', '林小'])
  // The newer reply comes first; the older one then no longer has the latest request number.
  answers['林小'].give(['林小舟'])
  answers['林'].give(['林一'])
  await vi.advanceTimersByTimeAsync(0)
  expect(shown.mock.calls).toEqual([[['林小舟']]])

  search.type(' ')
  expect(shown).toHaveBeenLastCalledWith([])
})
