/*
 * Checks the conversion between dates and wheel indexes, with a fixed year and day so that the
 * clock has no influence.
 */
import { expect, test } from 'vitest'
import { dateOf, dateWheels, keptInMonth, pickableYears, wheelsOf } from './dateWheels'

/**
 * Runs from 2025 to 2031, so 2026 has index 1, and 2040, which is not on the wheel, falls back to
 * index 0.
 */
const years = pickableYears(2026)
const today = new Date(2026, 2, 10)

test.each([
  { date: '2026-05-10', wheels: [1, 4, 9], shown: '2026-05-10' },
  { date: '', wheels: [1, 2, 9], shown: '2026-03-10' },
  { date: '2026-02-31', wheels: [1, 2, 9], shown: '2026-03-10' },
  { date: '2040-05-31', wheels: [0, 4, 30], shown: '2025-05-31' },
])('the wheels open for "$date" on $shown', ({ date, wheels, shown }) => {
  expect(wheelsOf(date, years, today)).toEqual(wheels)
  expect(dateOf(wheels, years)).toBe(shown)
})

test.each([
  { year: 2028, last: '2028-02-29' },
  { year: 2027, last: '2027-02-28' },
])('31 March turns into $last', ({ year, last }) => {
  // Month index 1 is February and day index 30 is the 31st, as when only the month wheel has
  // moved.
  const turned = keptInMonth([years.indexOf(year), 1, 30], years)
  expect(dateOf(turned, years)).toBe(last)
  expect(dateWheels(years, turned)[2].rows.at(-1)).toBe(`${Number(last.slice(8))}日`)
})
