import { expect, test } from 'vitest'
import { formatPrice, formatSales, wholePrice } from './price'

test.each([
  { value: 199.5, listed: '199.5', headline: '200' },
  { value: '199.50', listed: '199.5', headline: '200' },
  { value: 100, listed: '100', headline: '100' },
  { value: null, listed: '0', headline: '0' },
  { value: '面议', listed: '0', headline: '0' },
])('a price of $value reads $listed, as a headline $headline', ({ value, listed, headline }) => {
  expect(formatPrice(value)).toBe(listed)
  expect(wholePrice(value)).toBe(headline)
})

test.each([
  [9999, '9999'],
  ['12300', '1.2万'],
  [10_000, '1.0万'],
  [12.7, '12'],
  [undefined, '0'],
])('%s sold reads %s', (count, text) => {
  expect(formatSales(count)).toBe(text)
})
