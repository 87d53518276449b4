/*
 * Checks the three time formats against a fixed current time, which keeps the results independent
 * of the clock.
 */
import { expect, test } from 'vitest'
import { formatTime } from './relativeTime'

/**
 * Months count from 0, so 2 is March. The row of 09:05 is 2 h 55 min old, which rounds down to
 * "2小时前".
 */
const now = new Date(2026, 2, 10, 12).getTime()
const at = (day: number, ...time: number[]) => new Date(2026, 2, day, ...time)

test.each([
  [at(10, 12, 0, 5), '刚刚', '刚刚', '刚刚'],
  [at(10, 11, 59, 55), '5秒前', '5秒前', '5秒前'],
  [at(10, 11, 1), '59分钟前', '59分钟前', '59分钟前'],
  [at(10, 9, 5), '3月10日 09:05', '2小时前', '09:05'],
  [at(9, 9, 5), '3月9日 09:05', '2026/03/09', '3月9日 09:05'],
  ['', '', '', ''],
])('%s is "%s" for an interaction, "%s" for a notice, "%s" for a card', (time, interaction, notice, card) => {
  expect([
    formatTime(time, 'interaction', now),
    formatTime(time, 'notice', now),
    formatTime(time, 'card', now),
  ]).toEqual([interaction, notice, card])
})
