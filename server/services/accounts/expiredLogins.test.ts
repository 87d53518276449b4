import { expect, onTestFinished, test, vi } from 'vitest'
import { DAY_MS, HOUR_MS } from '#shared/durations'
import { startServer } from '../../testing'

test('codes, IP addresses and sessions of old logins are deleted, also when nobody logs in again', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const { context, clock, codes, guest } = await startServer()
  const phone = '13800000001'
  await guest.post('/open/auth/sendCode', { phone })
  await guest.post('/open/auth/loginByCode', { phone, code: codes[0].code })
  const left = (ms: number) => {
    clock.now += ms
    vi.advanceTimersByTime(HOUR_MS)
    return ['codes', 'own_addresses', 'tokens'].map((table) =>
      context.db.value(`SELECT count(*) FROM ${table}`),
    )
  }

  expect(left(HOUR_MS / 2)).toEqual([1, 1, 1])
  expect(left(HOUR_MS)).toEqual([0, 1, 1])
  expect(left(31 * DAY_MS)).toEqual([0, 0, 0])
})
