/*
 * Checks the homepage timeline as plain data, from the entries built out of exhibitions and
 * activities to their grouping by month and the short texts shown with them. The month test passes
 * its own `now`, while the activity test sets the system time.
 */
import { expect, test, vi } from 'vitest'
import { activityEntries } from './activityTimeline'
import { expoEntries, favouriteCategories, formatZhanPeriod } from './expoTimeline'
import { groupByMonth } from './months'

test('exhibitions are grouped by the month of viewing, newest first; those without a date count as now', () => {
  const entries = expoEntries([
    { lordid: 1, joinTime: '2023-12-05 10:00:00' },
    { lordid: 2, addtime: '2024-05-02 10:00:00' },
    { lordid: 3 },
    { lordid: 4, stime: '2024-05-09' },
  ])
  const ids = groupByMonth(entries, new Date(2024, 4, 20)).map(({ year, months }) => [
    year,
    ...months.map(({ month, items }) => [month, ...items.map(({ id }) => id)]),
  ])
  // `groupByMonth` keeps the order within a month, so 4 (9 May), 2 (2 May), then 3 without a date
  // is already the order that `expoEntries` returns.
  expect(ids).toEqual([
    [2024, [5, 4, 2, 3]],
    [2023, [12, 1]],
  ])
})

test.each([
  [{ stime: '2024-03-01', etime: '2024-03-03' }, '2024.03.01-03.03'],
  [{ stime: '2024-12-30', etime: '2025-01-02' }, '2024.12.30-2025.01.02'],
  [{ stime: '2024-03-01' }, '2024.03.01'],
  [{ joinTime: '2024-03-05 09:00' }, '2024.03.05'],
  [{}, ''],
])('the period of %j is shown as "%s"', (exhibition, text) => {
  expect(formatZhanPeriod(exhibition)).toBe(text)
})

test('favourite categories come from the exhibitions first, then from the profile', () => {
  const exhibitions = [{ typename1: 'A/B' }, { typename1: 'A/C' }, { typename1: ' ' }, {}]
  // 'A/B' and 'A/C' give 'A' once, and the blank and the absent type give nothing.
  expect(favouriteCategories(exhibitions, { business1: 'D', tag: 'E，F' })).toEqual(['A', 'D', 'E'])
  expect(favouriteCategories([], {})).toEqual([])
})

test('an activity counts past or coming participants; an invalid time is shown unchanged and counts as now', () => {
  // Activity 2 began the day before this moment, and activity 3 begins five minutes after it.
  vi.setSystemTime(new Date('2024-05-23T09:00:00+08:00'))
  const [unclear, dated, ahead] = activityEntries([
    { id: 1, startTime: '待定' },
    { id: 2, startTime: '2024-05-22 09:05', playCount: 3 },
    { id: 3, startTime: '2024-05-23 09:05', playCount: 29 },
  ])
  expect(unclear).toMatchObject({ title: '活动标题', line: '待定', date: undefined })
  expect(dated).toMatchObject({ line: '周三05.22 09:05', note: '3人去过' })
  expect(ahead.note).toBe('29人报名')
})
