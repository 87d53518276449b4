/*
 * Checks which options the SKUs offer and which SKU a set of chosen values leads to, for both
 * kinds of products.
 */
import { expect, test } from 'vitest'
import { chosenSku, specGroups } from './skuChoice'

test('options are unique, trimmed, and in the order of the SKUs', () => {
  const skus = [{ name: 'A' }, { skuname: ' A ' }, { name: '', packageType: 'B' }, { name: ' ' }]
  expect(specGroups('visa', skus)).toEqual([{ name: '套餐类型', options: ['A', 'B'] }])
})

const sku = (id: number, name: string, item = '') => ({ id, name, item })
/**
 * The third tour has no room type, so it fits any chosen room: C with Y selects it, whereas B with
 * X matches nothing.
 */
const tours = [sku(1, 'A', 'X'), sku(2, 'B', 'Y'), sku(3, 'C')]

test.each([
  { chosen: ['B', 'Y'], id: 2 },
  { chosen: ['B', 'X'], id: undefined },
  { chosen: ['C', 'Y'], id: 3 },
])('departure and room $chosen select SKU $id', ({ chosen, id }) => {
  expect(chosenSku('group', tours, chosen)?.id).toBe(id)
})

test('without named options, the first SKU is selected', () => {
  // A missing choice is compared as "", which equals the blank names.
  expect(chosenSku('visa', [sku(1, ''), sku(2, '')], [undefined])?.id).toBe(1)
})
