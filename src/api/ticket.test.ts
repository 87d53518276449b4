/*
 * Checks in one ticket three times against a server that never replies, and compares the
 * `clientId` in the request bodies to see which scans count as repetitions.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { fakeServer } from '@/testing/fakeServer'
import { setToken, setUserInfo } from '@/utils/login/session'
import { privacy } from '@/utils/privacy'
import { ticketApi } from './ticket'

test('after a lost reply, a scan within a minute repeats the check-in, and a later one is a new check', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(console, 'error').mockImplementation(() => {})
  privacy.markAgreed()
  setToken('t')
  setUserInfo({ userId: 1 })
  const seen = fakeServer(() => 'no reply')
  const scan = async (): Promise<string> => {
    await ticketApi.checkIn('123456789012345', { silent: true }).catch(() => {})
    return new URLSearchParams(seen.at(-1)!.body).get('clientId')!
  }

  const first = await scan()
  vi.advanceTimersByTime(50_000)
  expect(await scan()).toBe(first)
  // Now 100 s have passed since the first scan. The minute counts from that one, not from its
  // repetition at 50 s, so it is over.
  vi.advanceTimersByTime(50_000)
  expect(await scan()).not.toBe(first)
})
