/*
 * Checks how server records become comment items, page totals and displayed times, and how
 * comments are removed from a list. Most cases are tables, and the current time is passed in, so
 * the results don't depend on the clock.
 */
import { expect, test } from 'vitest'
import { MINUTE_MS } from '#shared/durations'
import { removeComment, toCommentItem } from './commentItems'
import { parseCommentPage } from './commentPage'
import { commentTime } from './commentTime'

/**
 * Months count from 0, so this is noon on 31 May, and 30 days earlier is 1 May.
 */
const NOW = new Date(2024, 4, 31, 12).getTime()
const ago = (minutes: number): number => NOW - minutes * MINUTE_MS
const DAY = 24 * 60

test.each([
  [ago(-5), '刚刚'],
  [ago(59 / 60), '刚刚'],
  [ago(59), '59分钟前'],
  [ago(61), '1小时前'],
  [ago(29 * DAY), '29天前'],
  [ago(30 * DAY), '05-01'],
  ['昨天', '昨天'],
  [undefined, ''],
])('the time %s is shown as "%s"', (written, shown) => {
  expect(commentTime(written, NOW)).toBe(shown)
})

// If there is a semicolon, only semicolons separate, so `b.jpg,c.jpg` stays one name, and the
// empty part after the last one is dropped. An array becomes text joined by commas first.
test.each([
  ['a.jpg,b.jpg', ['a.jpg', 'b.jpg']],
  ['a.jpg; b.jpg,c.jpg;', ['a.jpg', 'b.jpg,c.jpg']],
  [
    ['a.jpg', 'b.jpg'],
    ['a.jpg', 'b.jpg'],
  ],
  [null, []],
])('the pictures %j are read as %j', (imgs, names) => {
  const { imgs: urls } = toCommentItem({ imgs: imgs as string }, '')
  expect(urls.map((url) => url.replace(/.*\//, ''))).toEqual(names)
})

test('the author of the post is recognized by a numeric or textual id', () => {
  const record = { addcode: 7, childlist: [{ addcode: 8 }, { addcode: 7, toname: '林' }] } as never
  const comment = toCommentItem(record, '7')
  expect([comment, ...comment.replies].map(({ isAuthor }) => isAuthor)).toEqual([true, false, true])
  expect(toCommentItem({}, '').isAuthor).toBe(false)
})

test('removing a comment also removes its replies', () => {
  const comments = [
    toCommentItem({ reviewid: 1, childlist: [{ reviewid: 2 }, { reviewid: 3 }] } as never, ''),
    toCommentItem({ reviewid: 4 }, ''),
  ]
  // The calls run in order on the same list. Id 9 is unknown, 3 is a reply, and 1 then goes with
  // its one remaining reply, which makes 2.
  expect([9, 3, 1].map((id) => removeComment(comments, id))).toEqual([0, 1, 2])
  expect(comments.map(({ reviewId }) => reviewId)).toEqual([4])
})

test.each([
  [{ data: { pinglunlist: [], pingluncount: '3', childcount: 5 } }, 3, 5],
  [{ data: { list: [], total: 4, pingluncount: '' } }, 4, undefined],
  [{ pinglunlist: [], pingluncount: 'x', childcount: '' }, 0, undefined],
])('the response %j counts %d comments and %s replies', (reply, count, replyCount) => {
  expect(parseCommentPage(reply as never)).toEqual({ records: [], count, replyCount })
})
