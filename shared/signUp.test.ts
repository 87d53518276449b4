/*
 * Checks the free places and the closing text of an activity together, at a fixed moment so that
 * the machine's clock has no effect.
 */
import { expect, test } from 'vitest'
import { closedReason, placesLeft } from './signUp'

test.each([
  { activity: {}, left: 99, closed: '' },
  { activity: { joinedCount: 500, maxPeople: 0 }, left: 99, closed: '' },
  { activity: { joinedCount: 3, maxPeople: 5 }, left: 2, closed: '' },
  { activity: { joinedCount: 5, maxPeople: 5 }, left: 0, closed: '名额已满' },
  { activity: { deadline: '2026-03-10 12:00' }, left: 99, closed: '报名已截止' },
  { activity: { deadline: '2026-03-10 12:01' }, left: 99, closed: '' },
])('$activity has $left places left; reason for being closed: "$closed"', ({ activity, left, closed }) => {
  // Equals the earlier deadline exactly: sign-up is closed from that moment on, not only after it.
  const now = Date.parse('2026-03-10T12:00:00+08:00')
  expect([placesLeft(activity), closedReason(activity, now)]).toEqual([left, closed])
})
