/*
 * Logs in once by code and moves time forward to see each kind of record deleted at its own age,
 * then tests codes dated in the future. The server reads the time from `clock`, while its job
 * hangs on an interval timer, so the first test has to advance both.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations'
import { startServer } from '../../testing'
import { deleteFutureCodes } from './expiredLogins'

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

  // The code survives at half an hour, as the hourly limit still counts it, and is gone at one and
  // a half.
  expect(left(HOUR_MS / 2)).toEqual([1, 1, 1])
  expect(left(HOUR_MS)).toEqual([0, 1, 1])
  expect(left(31 * DAY_MS)).toEqual([0, 0, 0])
})

test('codes requested while the clock was ahead do not block new ones', async () => {
  const { context, clock, guest } = await startServer()
  const send = async () => (await guest.post('/open/auth/sendCode', { phone: '13800000001' })).code
  clock.now += 300 * DAY_MS
  await send()
  clock.now -= 300 * DAY_MS
  expect(await send()).toBe(429)
  deleteFutureCodes(context)
  expect(await send()).toBe(0)
  // Six seconds, within the one minute that `deleteFutureCodes` tolerates.
  clock.now -= MINUTE_MS / 10 // a small correction
  deleteFutureCodes(context)
  expect(context.db.value('SELECT count(*) FROM codes')).toBe(1)
})
