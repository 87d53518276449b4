/*
 * Checks, against a fake server that records requests, how account changes are sent.
 */
import { beforeEach, expect, test } from 'vitest'
import { fakeServer, ok } from '@/testing/fakeServer'
import { privacy } from '@/utils/privacy'
import { batchDeleteBrowseHistory, updateMineProfile } from './mine'

beforeEach(() => privacy.markAgreed())

test('a batch deletion sends the type in the URL and the ids in the body', async () => {
  const seen = fakeServer(() => ok())
  await batchDeleteBrowseHistory([3, 4], 'zhan')
  await batchDeleteBrowseHistory([5])
  // The second call passes no type, so its URL carries the default "all". Bodies are compared as
  // raw JSON text.
  expect(seen.map(({ query, body }) => [query.type, body])).toEqual([
    ['zhan', '[3,4]'],
    ['all', '[5]'],
  ])
})

test('a double tap on save sends one request', async () => {
  const seen = fakeServer(() => ok())
  // Both calls must start before the first is answered; awaited in turn, they wouldn't overlap.
  const replies = await Promise.all([updateMineProfile({ bio: '观展' }), updateMineProfile({ bio: '观展' })])
  expect(seen).toHaveLength(1)
  expect(replies[0]).toBe(replies[1])
})
