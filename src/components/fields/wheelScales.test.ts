/*
 * Sends values through `rowsOf` and back through `textOf`, so each case shows what the wheels
 * settle on when they lack the requested value. The year and the current time are fixed, so the
 * expected dates don't depend on the clock.
 */
import { expect, test } from 'vitest'
import { dayScale, timeScale } from './wheelScales'

const days = dayScale(1, 5, 2026)
const now = '2026-03-10 14:35'
/**
 * Offers the days 1 to 89 after `now`, 2026-03-11 to 2026-06-07, so 2026-06-08 falls back to the
 * first row.
 */
const times = timeScale(1, now)
/**
 * The empty time is dropped; the other adds 2026-03-10, which sorts before the offered days.
 */
const withChosen = timeScale(1, now, ['2026-03-10 16:00', ''])

test.each([
  { scale: days, text: '2026-05-10', shown: '2026-05-10' },
  { scale: days, text: '2040-05-31', shown: '2025-05-31' },
  { scale: days, text: '2027-02-31', shown: '2027-02-28' },
  { scale: days, text: '2028-02-31', shown: '2028-02-29' },
  { scale: times, text: '2026-03-12 18:20', shown: '2026-03-12 18:20' },
  { scale: times, text: '2026-03-10 09:45', shown: '2026-03-11 09:00' },
  { scale: withChosen, text: '2026-03-10 17:00', shown: '2026-03-10 17:00' },
  { scale: withChosen, text: '2026-03-11 09:00', shown: '2026-03-11 09:00' },
  { scale: times, text: '2026-06-07 00:00', shown: '2026-06-07 00:00' },
  { scale: times, text: '2026-06-08 00:00', shown: '2026-03-11 00:00' },
])('for $text the wheels show $shown', ({ scale, text, shown }) => {
  expect(scale.textOf(scale.rowsOf(text))).toBe(shown)
})

test('the wheel of days has as many rows as the month has days', () => {
  const lastRow = (text: string) => days.wheels(days.rowsOf(text))[2]!.rows.at(-1)
  expect(['2027-02-01', '2028-02-01', '2028-03-01'].map(lastRow)).toEqual(['28日', '29日', '31日'])
})
