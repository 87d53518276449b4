/*
 * Checks the helpers that turn raw fields of a record into rights, picture addresses and a publish
 * line, including values of an unexpected form.
 */
import { expect, test, vi } from 'vitest'
import { isAllowed, picturesOf, publishTimeText } from './record'

const STRANGER = { isAuthor: false, follows: false, followsMe: false }
const FAN = { ...STRANGER, follows: true }
const IDOL = { ...STRANGER, followsMe: true }
const FRIEND = { ...FAN, followsMe: true }
const AUTHOR = { ...STRANGER, isAuthor: true }

// From 0 to 3 the circle narrows. Being followed by the author gives no right by itself, so IDOL
// fares like STRANGER. The text '1' is not the number 1 and admits everyone, as a missing value
// does.
test.each([
  { who: undefined, allowed: [STRANGER, FAN, IDOL, FRIEND, AUTHOR] },
  { who: 0, allowed: [STRANGER, FAN, IDOL, FRIEND, AUTHOR] },
  { who: 1, allowed: [FAN, FRIEND, AUTHOR] },
  { who: 2, allowed: [FRIEND, AUTHOR] },
  { who: 3, allowed: [AUTHOR] },
  { who: '1', allowed: [STRANGER, FAN, IDOL, FRIEND, AUTHOR] },
])('the permission $who includes the viewers that the author chose', ({ who, allowed }) => {
  expect([STRANGER, FAN, IDOL, FRIEND, AUTHOR].filter((relation) => isAllowed(who, relation))).toEqual(
    allowed,
  )
})

// Where a semicolon occurs, commas belong to the names: 'a.jpg; b,c.jpg;' holds two pictures, not
// three. Spaces and the empty last part are dropped.
test.each([
  { paths: 'a.jpg,b.jpg', names: ['a.jpg', 'b.jpg'] },
  { paths: 'a.jpg; b,c.jpg;', names: ['a.jpg', 'b,c.jpg'] },
  { paths: null, names: [] },
])('"$paths" contains $names.length pictures', ({ paths, names }) => {
  expect(picturesOf(paths).map((url) => url.split('/').pop())).toEqual(names)
})

// A date that can't be parsed is shown as it came, and without a date the place is left out too.
test.each([
  [{ adddate: '2026-03-09 08:00:00', location: '上海市' }, '03-09 发布于 上海市'],
  [{ adddate: '2026-03-09 08:00:00', addnamecity: '杭州' }, '03-09 发布于 杭州'],
  [{ adddate: '刚刚' }, '刚刚'],
  [{ location: '上海市' }, ''],
])('the publish time of %o is "%s"', (post, text) => {
  expect(publishTimeText(post)).toBe(text)
})

test('the publish date is in the time zone of the reader', () => {
  vi.stubEnv('TZ', 'America/Los_Angeles')
  // Read as local time this would give 03-09. Read as UTC+8 it is midnight UTC, still 17:00 on 8
  // March in Los Angeles.
  expect(publishTimeText({ adddate: '2026-03-09 08:00:00' })).toBe('03-08')
  vi.unstubAllEnvs()
})
