/*
 * These table tests pin how a raw activity becomes a list card and how a server reply becomes a
 * page of rows. `toMatchObject` compares just the card fields named in a row, so each row isolates
 * one rule and the other fields may change freely.
 */
import { expect, test } from 'vitest'
import { formatActivityItem, parseActivityList } from './activityCard'

// The start time alone gives an empty `statusLabel`, since the status needs both ends; the row
// after it adds an end time and gets a label.
test.each([
  { rule: 'an empty tag list stays empty', item: { tags: [], categoryName: '去见' }, card: { tags: [] } },
  {
    rule: 'a missing tag list is replaced by the category',
    item: { categoryName: '去见', exhibitionName: ' ' },
    card: { tags: ['去见'] },
  },
  { rule: 'a formatted time is shown unchanged', item: { showTime: '每周三' }, card: { showTime: '每周三' } },
  {
    rule: 'without it, the start time is formatted',
    item: { startTime: '2025-03-15 14:00' },
    card: { showTime: '周六03.15 14:00', statusLabel: '' },
  },
  {
    rule: 'a past activity has ended',
    item: { startTime: '2025-03-15 14:00', endTime: '2025-03-15 15:00' },
    card: { statusLabel: '已结束', statusType: 'ended' },
  },
  {
    rule: 'a public activity accepts sign-ups',
    item: { statusId: 1, canSignUp: false },
    card: { canSignUp: true },
  },
  {
    rule: 'wishCount falls back to the followers',
    item: { wishCount: 0, followCount: 5 },
    card: { wishCount: 5 },
  },
])('$rule', ({ item, card }) => expect(formatActivityItem(item)).toMatchObject(card))

// With a page size of 10, ten rows suggest another page and nine do not; an explicit false wins
// even over a full page.
test.each([
  [{ list: Array(10).fill({}), pageInfo: { hasMore: false } }, false],
  [{ list: Array(10).fill({}) }, true],
  [{ list: Array(9).fill({}) }, false],
])('hasMore comes from the server, else from the length of the page', (data, hasMore) => {
  expect(parseActivityList(data, 10, (item) => item).hasMore).toBe(hasMore)
})
