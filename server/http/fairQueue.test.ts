/*
 * Checks the order in which a fair queue grants turns while one user floods it with twenty
 * requests.
 */
import { expect, test } from 'vitest'
import { FairQueue } from './fairQueue'

test('a single request overtakes a flood by another user, and users who have cost more time', async () => {
  const queue = new FairQueue()
  const order: string[] = []
  const request = async (user: string, costMs = 2): Promise<void> => {
    // `acquire` resolves to a callback, which setImmediate runs only after the busy loop below, so
    // the turn spans that time.
    setImmediate(await queue.acquire(user))
    order.push(user)
    for (const start = performance.now(); performance.now() - start < costMs;);
    if (order.length === 3) await request('reader', 0)
  }
  await Promise.all([...Array.from({ length: 20 }, () => request('flood')), request('writer', 0)])

  expect(order.indexOf('writer')).toBe(1)
  expect(order.indexOf('reader')).toBe(3)
  expect(order).toHaveLength(22)
})
