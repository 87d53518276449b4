/*
 * Checks that dates gain a weekday, other text stays as it is, a period within one day shows its
 * date once, and a missing start gives nothing.
 */
import { expect, test } from 'vitest'
import { listTime, pageTime, periodTime } from './activityTime'

test.each([
  [listTime('2025-03-15 14:00'), '周六03.15 14:00'],
  [listTime('下周三下午'), '下周三下午'],
  [pageTime('2024-06-14 12:30:00'), '周五 06.14 12:30'],
  [periodTime('2024-06-14 12:30', '2024-06-14 22:30'), '周五 06.14 12:30 - 22:30'],
  [periodTime('2024-06-14 12:30', '2024-06-16 18:00'), '周五 06.14 12:30 - 06.16 18:00'],
  [periodTime('2024-06-14 12:30'), '周五 06.14 12:30'],
  [periodTime('', '2024-06-16 18:00'), ''],
])('%s', (text, expected) => expect(text).toBe(expected))
