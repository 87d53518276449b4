/*
 * Checks `buildTabs` with one list of names that mixes a fixed tab's label, a blank, a repeat, and
 * names with and without a known tag.
 */
import { expect, test } from 'vitest'
import { buildTabs } from './activityTabs'

test("the user's tags follow the fixed tabs without duplicates, matched to the server's tags by name", () => {
  const tags = [
    { key: 'coffee', label: '咖啡局', dicsid: 7 },
    { key: 'read', label: '读书会', dicsid: 8 },
  ]
  expect(buildTabs(['热门', '咖啡局', ' ', '骑行', '骑行'], tags)).toEqual([
    { key: 'all', label: '全部' },
    { key: 'hot', label: '热门' },
    { key: 'coffee', label: '咖啡局', dicsid: 7 },
    { key: '骑行', label: '骑行' },
  ])
})
