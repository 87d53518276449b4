import { expect, test } from 'vitest'
import { formatPrice, formatSales } from './price'

test.each([
  [199.5, '199.5'],
  ['19.990', '19.99'],
  [100, '100'],
  [null, '0'],
  ['面议', '0'],
])('a price of %s reads %s', (value, text) => {
  expect(formatPrice(value)).toBe(text)
})

test.each([
  [9999, '9999'],
  ['12300', '1.2万'],
  [10_000, '1.0万'],
  [12.7, '12'],
  [undefined, '0'],
])('a sales count of %s reads %s', (count, text) => {
  expect(formatSales(count)).toBe(text)
})
