/*
 * Checks how `date.ts` reads times and writes an exhibition's date line. Expected values built
 * with `local` follow the machine's time zone, as `parseDate` does for texts without a zone. Those
 * built from `instant` are fixed, as `parseMoment` requires.
 */
import { expect, test } from 'vitest'
import { formatDateRange, isDayOver, parseDate, parseMoment, toTimestamp } from './date'

/**
 * 10:00 in UTC on 1 May 2024, which is 18:00 in China.
 */
const instant = Date.UTC(2024, 4, 1, 10)
/**
 * Months count from 0, so 4 is May.
 */
const local = (...parts: [number, number, number, number?, number?]) => new Date(...parts).getTime()

// In "2024-05-01+08:00" the offset must be removed before the search for a time, or it would be
// read as eight o'clock. "2024-13-31 25:00" becomes 31 January 2025 plus 25 hours, which is 1
// February, 01:00.
test.each([
  { rule: 'up to ten digits are seconds', value: instant / 1000, time: instant },
  { rule: 'more digits are milliseconds', value: instant, time: instant },
  { rule: 'a string of ten digits is seconds, too', value: ` ${instant / 1000} `, time: instant },
  { rule: 'a string of thirteen digits is milliseconds', value: String(instant), time: instant },
  { rule: 'zero is the first second of the epoch', value: 0, time: 0 },
  { rule: 'a date alone is local midnight', value: '2024-05-01', time: local(2024, 4, 1) },
  { rule: 'a time without a zone is local', value: '2024-05-01T10:00:00', time: local(2024, 4, 1, 10) },
  { rule: 'fractions are dropped', value: '2024-05-01 10:00:00.123', time: local(2024, 4, 1, 10) },
  { rule: 'a time in UTC', value: '2024-05-01T10:00:00Z', time: instant },
  { rule: 'a time with an offset', value: '2024-05-01 18:00+0800', time: instant },
  { rule: 'an offset without a time is ignored', value: '2024-05-01+08:00', time: local(2024, 4, 1) },
  { rule: 'a month in Chinese', value: '2024年5月', time: local(2024, 4, 1) },
  { rule: 'a day in Chinese with a time', value: '2024年5月1日 14:30', time: local(2024, 4, 1, 14, 30) },
  { rule: 'only colons make a time', value: '2024年5月1日 14时30分', time: local(2024, 4, 1) },
  { rule: 'too large numbers carry over', value: '2024-13-31 25:00', time: local(2025, 0, 32, 1) },
  { rule: 'a date within a sentence is found', value: '截止 2024.5.1 18:00 前', time: local(2024, 4, 1, 18) },
  { rule: 'a day without its year is no date', value: '05-03', time: NaN },
  { rule: 'null', value: null, time: NaN },
  { rule: 'blanks', value: '  ', time: NaN },
  { rule: 'other text', value: 'abc', time: NaN },
  { rule: 'an infinite number', value: Infinity, time: NaN },
])('parses times: $rule', ({ value, time }) => {
  // `toBe` treats NaN as equal to NaN, so the unreadable values need no test of their own.
  expect(toTimestamp(value)).toBe(time)
})

// The texts without a zone say 18:00 and are read as China's time, eight hours ahead of UTC, so
// they all equal `instant`.
test.each([
  ['2024-05-01 18:00:00', instant],
  ['2024/5/1 18:00', instant],
  ['2024-05-01T10:00:00Z', instant],
  [instant, instant],
  [String(instant), instant],
  ['昨天', NaN],
])('parseMoment(%s) is the same in every time zone', (value, time) => {
  expect(parseMoment(value).getTime()).toBe(time)
})

test.each([
  ['2026-12-31', true],
  ['2027-01-01', false],
  ['待定', false],
  [undefined, false],
])('at midnight of 1 January in China, isDayOver(%s) is %s', (day, isOver) => {
  // The exact boundary: 31 December starts in China at 16:00 UTC on the 30th, and one day later is
  // `now`. An unreadable day gives NaN, for which the comparison is false.
  expect(isDayOver(day, Date.parse('2027-01-01T00:00:00+08:00'))).toBe(isOver)
})

test('parseDate returns a Date unchanged', () => {
  const date = new Date()
  expect(parseDate(date)).toBe(date)
})

// The range only fills in what is missing, so a start without an end takes the end from it. In
// "2024-05-01~05-03" the second piece has no year and is no date, which leaves a single day.
test.each([
  { given: ['2024-05-01', '2024-05-03'], shown: '2024年5月1日-5月3日' },
  { given: ['2024-12-30', '2025-01-02'], shown: '2024年12月30日-2025年1月2日' },
  { given: ['2024-05-01 09:00', '2024-05-01 18:00'], shown: '2024年5月1日 星期三' },
  { given: ['', '', '2024-05-01 至 2024-05-03'], shown: '2024年5月1日-5月3日' },
  { given: [null, undefined, '2024-05-01~2024-05-03'], shown: '2024年5月1日-5月3日' },
  { given: ['', '', '2024-05-01'], shown: '2024年5月1日 星期三' },
  { given: ['', '', '2024-05-01~05-03'], shown: '2024年5月1日 星期三' },
  { given: ['2024-05-01', '', '2024-05-01 至 2024-05-03'], shown: '2024年5月1日-5月3日' },
  { given: ['待定', '2024-05-03'], shown: '' },
  { given: [], shown: '' },
])('the date line of $given is "$shown"', ({ given, shown }) => {
  expect(formatDateRange(...given)).toBe(shown)
})
