/*
 * Checks the dates of each preset for a fixed moment, late on 15 March 2025; the month reaches
 * back 30 days across a February of 28.
 */
import { expect, test } from 'vitest'
import { datesOf } from './activityFilters'

test.each([
  ['today', '2025-03-15'],
  ['week', '2025-03-08'],
  ['month', '2025-02-13'],
] as const)('the range "%s" begins on %s and ends today', (range, dateStart) => {
  expect(datesOf(range, new Date(2025, 2, 15, 23, 59))).toEqual({
    timeRange: range,
    dateStart,
    dateEnd: '2025-03-15',
  })
})
