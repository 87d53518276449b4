import { afterEach, expect, test, vi } from 'vitest'
import { momentText } from './momentText'

afterEach(() => vi.unstubAllEnvs())

test.each([
  { zone: 'Asia/Shanghai', read: '2026-03-09 08:05:00' },
  { zone: 'Europe/Berlin', read: '2026-03-09 01:05:00' },
  { zone: 'America/Los_Angeles', read: '2026-03-08 17:05:00' },
])('in $zone the time reads $read', ({ zone, read }) => {
  vi.stubEnv('TZ', zone)
  expect(momentText('2026-03-09 08:05:00')).toBe(read)
})

test.each(['', '刚刚'])('a text without a time stays as it is: "%s"', (text) => {
  expect(momentText(text)).toBe(text)
})
