import { expect, test } from 'vitest'
import { formatActivityItem, readActivityPage } from './activityCard'

test.each([
  { rule: 'an empty list of tags stands', item: { tags: [], categoryName: '去见' }, card: { tags: [] } },
  {
    rule: 'without tags, the type stands in',
    item: { categoryName: '去见', exhibitionName: ' ' },
    card: { tags: ['去见'] },
  },
  { rule: 'a finished time is shown as sent', item: { showTime: '每周三' }, card: { showTime: '每周三' } },
  {
    rule: 'else the start',
    item: { startTime: '2025-03-15 14:00' },
    card: { showTime: '周六03.15 14:00', statusLabel: '' },
  },
  {
    rule: 'a past one has ended',
    item: { startTime: '2025-03-15 14:00', endTime: '2025-03-15 15:00' },
    card: { statusLabel: '已结束', statusType: 'ended' },
  },
  { rule: 'a public one takes people', item: { statusId: 1, canSignUp: false }, card: { canSignUp: true } },
  { rule: 'followers count as well', item: { wishCount: 0, followCount: 5 }, card: { wishCount: 5 } },
])('$rule', ({ item, card }) => expect(formatActivityItem(item)).toMatchObject(card))

test.each([
  [{ list: Array(10).fill({}), pageInfo: { hasMore: false } }, false],
  [{ list: Array(10).fill({}) }, true],
  [{ list: Array(9).fill({}) }, false],
])('whether more follows, the server knows best', (data, hasMore) => {
  expect(readActivityPage(data, 10, (item) => item).hasMore).toBe(hasMore)
})
