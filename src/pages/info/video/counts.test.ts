/*
 * Checks rounding, limits and invalid input of the formatters.
 */
import { expect, test } from 'vitest'
import { formatCount, formatTime } from './counts'

// 1.15 is stored slightly too low and gives 1.1; 1.25 is exact and rounds up.
test.each([
  [0, '0'],
  [9999, '9999'],
  [10_000, '1万'],
  [11_500, '1.1万'],
  [12_500, '1.3万'],
  [99_999, '10万'],
  [undefined, '0'],
])('formats the count %s as %s', (count, text) => {
  expect(formatCount(count)).toBe(text)
})

test.each([
  [NaN, '00:00'],
  [75.4, '01:15'],
  [3600, '60:00'],
])('formats %s seconds as %s', (seconds, text) => {
  expect(formatTime(seconds)).toBe(text)
})
