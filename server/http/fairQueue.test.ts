import { expect, test } from 'vitest'
import { FairQueue } from './fairQueue'

test('who asks once goes before the many requests of another, and before those who have cost more', async () => {
  const turns = new FairQueue()
  const order: string[] = []
  const ask = async (who: string, costMs = 2): Promise<void> => {
    setImmediate(await turns.acquire(who))
    order.push(who)
    for (const start = performance.now(); performance.now() - start < costMs;);
    if (order.length === 3) await ask('reader', 0)
  }
  await Promise.all([...Array.from({ length: 20 }, () => ask('flood')), ask('writer', 0)])

  expect(order.indexOf('writer')).toBe(1)
  expect(order.indexOf('reader')).toBe(3)
  expect(order).toHaveLength(22)
})
