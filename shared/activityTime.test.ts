/*
 * Checks the display texts of activity times, first in the machine's own time zone, then with the
 * process set to several zones. Texts without a zone must come out with the same digits
 * everywhere, while a text ending in "Z" is converted to the phone's zone.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { listTime, pageTime, periodTime } from './activityTime'

test.each([
  [listTime('2025-03-15 14:00'), '周六03.15 14:00'],
  [listTime('下周三下午'), '下周三下午'],
  [pageTime('2024-06-14 12:30:00'), '周五 06.14 12:30'],
  [periodTime('2024-06-14 12:30', '2024-06-14 22:30'), '周五 06.14 12:30 - 22:30'],
  [periodTime('2024-06-14 12:30', '2024-06-16 18:00'), '周五 06.14 12:30 - 06.16 18:00'],
  [periodTime('2024-06-14 12:30'), '周五 06.14 12:30'],
  [periodTime('', '2024-06-16 18:00'), ''],
])('a time is shown as "%s"', (text, expected) => expect(text).toBe(expected))

// Otherwise the last stubbed zone would stay in force for later tests.
afterEach(() => vi.unstubAllEnvs())

test.each(['Asia/Shanghai', 'Europe/Berlin', 'America/New_York', 'Africa/Cairo'])(
  'a phone in %s shows the local time of the activity, also in the hour that daylight saving skips',
  (zone) => {
    vi.stubEnv('TZ', zone)
    // Days on which clocks go forward in New York, Berlin and Cairo. The skipped hour starts at
    // 02:00 in the first two and at 00:00 in Cairo.
    const days = ['2026-03-08', '2026-03-29', '2026-04-24']
    const hours = days.flatMap((day) => ['00', '02', '03'].map((hour) => `${day} ${hour}:30`))
    // `slice(3)` drops the weekday and its space, such as "周日 ".
    expect(hours.map((time) => pageTime(time).slice(3))).toEqual(
      hours.map((time) => time.slice(5).replace('-', '.')),
    )
    expect(periodTime('2026-03-29 01:30', '2026-03-29 02:00')).toBe('周日 03.29 01:30 - 02:00')
    expect(pageTime('2026-03-08T00:00:00Z')).toBe(
      pageTime(new Date('2026-03-08T00:00:00Z').toLocaleString('sv')),
    )
  },
)
