import { expect, test } from 'vitest'
import { formatCount } from './counts'

test.each([
  [0, '0'],
  [9999, '9999'],
  [10_000, '1万'],
  [11_500, '1.1万'],
  [12_500, '1.3万'],
  [99_999, '10万'],
  [undefined, '0'],
])('%s reads %s', (count, text) => {
  expect(formatCount(count)).toBe(text)
})
