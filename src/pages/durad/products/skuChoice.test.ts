import { expect, test } from 'vitest'
import { chosenSku, specGroups } from './skuChoice'

test('options come once each, in the order of the SKUs, without blanks around them', () => {
  const skus = [{ name: 'A' }, { skuname: ' A ' }, { name: '', packageType: 'B' }, { name: ' ' }]
  expect(specGroups('visa', skus)).toEqual([{ name: '套餐类型', options: ['A', 'B'] }])
})

const sku = (id: number, name: string, item = '') => ({ id, name, item })
const tours = [sku(1, 'A', 'X'), sku(2, 'B', 'Y'), sku(3, 'C')]

test.each([
  { chosen: ['B', 'Y'], id: 2 },
  { chosen: ['B', 'X'], id: undefined },
  { chosen: ['C', 'Y'], id: 3 },
])('departure and room $chosen stand for SKU $id', ({ chosen, id }) => {
  expect(chosenSku('group', tours, chosen)?.id).toBe(id)
})

test('where nothing has a name, the first SKU is meant', () => {
  expect(chosenSku('visa', [sku(1, ''), sku(2, '')], [undefined])?.id).toBe(1)
})
