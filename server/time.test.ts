/*
 * Checks that `parseTime` turns a zone's local time into epoch ms and that `timeText` undoes it.
 * Times that occur once make the round trip, while repeated and skipped ones are only parsed.
 */
import { expect, test } from 'vitest'
import { parseTime, timeText, type TimeZone } from './time'

test.each<[string, TimeZone, string]>([
  ['2026-12-30 14:00', null, '2026-12-30T06:00:00Z'],
  ['2026-12-30 14:00', 'Europe/Berlin', '2026-12-30T13:00:00Z'],
  ['2026-07-01 00:00', 'Europe/Berlin', '2026-06-30T22:00:00Z'],
  ['2027-03-28 03:00', 'Europe/Berlin', '2027-03-28T01:00:00Z'],
  ['2027-03-28 01:59', 'Europe/Berlin', '2027-03-28T00:59:00Z'],
  ['2026-10-25 03:00', 'Europe/Berlin', '2026-10-25T02:00:00Z'],
  ['2026-11-01 08:00', 'America/Los_Angeles', '2026-11-01T16:00:00Z'],
])('%s in %s is %s, and converts back to the same text', (text, zone, moment) => {
  expect(parseTime(text, zone)).toBe(Date.parse(moment))
  expect(timeText(Date.parse(moment), zone)).toBe(`${text}:00`)
})

// Only one direction, since a skipped text can't come back. For 02:30 in Berlin on 2027-03-28,
// neither offset fits, so 01:30Z loses its 30 minutes past the hour and gives 01:00Z.
test.each<[string, TimeZone, string]>([
  ['2026-10-25 02:30', 'Europe/Berlin', '2026-10-25T00:30:00Z'],
  ['2026-11-01 01:30', 'America/Los_Angeles', '2026-11-01T08:30:00Z'],
  ['2027-03-28 02:30', 'Europe/Berlin', '2027-03-28T01:00:00Z'],
  ['2027-03-14 02:30', 'America/Los_Angeles', '2027-03-14T10:00:00Z'],
  ['2027-04-30 00:00', 'Africa/Cairo', '2027-04-29T22:00:00Z'],
])('%s in %s, which a clock change repeats or skips, is %s', (text, zone, moment) => {
  expect(new Date(parseTime(text, zone)!).toISOString()).toBe(moment.replace('Z', '.000Z'))
})
