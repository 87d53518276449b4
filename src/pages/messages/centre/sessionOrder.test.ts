/*
 * Checks the order of the rows in the message centre and the text of their times. The dates are
 * built from local parts and "now" is passed in where it matters, so the results don't depend on
 * the day or the time zone of the run.
 */
import { expect, test } from 'vitest'
import type { ChatSession } from '@/api/chat'
import { formatSessionTime, noticeRow, orderRows, formatRowTime, toSessionRecord } from './sessionOrder'

const session = (name: string, row: Partial<ChatSession>) =>
  toSessionRecord({ sessionId: name, name, ...row } as unknown as ChatSession)

test('pinned conversations come first, then conversations and notices by time', () => {
  const sessions = [
    session('long ago', { timestamp: 10 }),
    session('pinned here', { isTop: 1, topTime: '' }),
    session('news', { timestamp: 30 }),
    session('pinned first', { isTop: 1, topTime: '2026-03-01 09:00:00' }),
    session('no pin', { isTop: 2, timestamp: 5 }),
    session('no time', { timestamp: undefined }),
  ]
  // With a time of 0, the system notice ties with "no time". The sort is stable and notices are
  // appended after the conversations, so it stays last.
  const notices = [
    noticeRow('system', { msg: '', time: '', ts: 0 }, 0),
    noticeRow('activity', { msg: '开始了', time: '', ts: 20 }, 1),
  ]
  // The server gave no pin time for this row, so the device's own time counts: 2 March is later
  // than 1 March and puts it on top.
  const pinnedHere = { 'pinned here': Date.parse('2026-03-02') }
  const order = orderRows(sessions, notices, pinnedHere).map((row) => row.name)
  expect(order).toEqual([
    ...['pinned here', 'pinned first'],
    ...['news', '活动消息', 'long ago', 'no pin', 'no time', '系统消息'],
  ])
})

test.each([
  [new Date(2026, 2, 10, 9, 5), '09:05'],
  [new Date(2026, 2, 9, 0, 0, 1), '昨天'],
  [new Date(2025, 2, 3, 12), '03-03'],
  ['三月的某一天，下午两点左右', '三月的某一天，下午两'],
  ['', ''],
])('%s is shown as "%s"', (time, text) => {
  expect(formatSessionTime(time, new Date(2026, 2, 10, 12))).toBe(text)
})

test('the time of a cached conversation follows the date', () => {
  // Eleven minutes later the date, and even the year, has changed, so the same row turns from
  // "23:50" into "昨天".
  const row = session('', { time: '23:50', timestamp: new Date(2026, 11, 31, 23, 50).getTime() })
  expect(formatRowTime(row, new Date(2026, 11, 31, 23, 59))).toBe('23:50')
  expect(formatRowTime(row, new Date(2027, 0, 1, 0, 1))).toBe('昨天')
  expect(formatRowTime(session('', { time: '刚刚' }))).toBe('刚刚')
})
