import { expect, test } from 'vitest'
import { actionsOf, type ListingCard, type ListingKind, type PublishStatus } from './listings'

test.each<[ListingKind, PublishStatus, number, string]>([
  ['zhan', 'published', 5, '下架'],
  ['zhan', 'draft', 0, '发布'],
  ['huodong', 'offline', 2, '上架'],
  ['shangpin', 'published', 2, '下架'],
  ['shangpin', 'draft', 0, '提交审核'],
  ['shangpin', 'draft', 1, '撤回审核'],
  ['shangpin', 'draft', 3, '重新提交'],
  ['shangpin', 'offline', 4, '重新提交'],
  ['shangpin', 'offline', 5, '撤回审核'],
])('%s, %s, in state %i: the first action is %s', (kind, status, statusId, first) => {
  const labels = actionsOf({ kind, statusId } as ListingCard, status).map(({ label }) => label)
  expect(labels).toEqual([first, '编辑', '删除'])
})
