/*
 * Checks that a leading 86 or 0086 goes only from more than 11 digits: "8613800" has 7 and keeps
 * it.
 */
import { expect, test } from 'vitest'
import { digitsOf } from './digits'

test.each([
  { typed: '138 0013-8000', digits: '13800138000' },
  { typed: '+86 138 0013 8000', digits: '13800138000' },
  { typed: '0086 13800138000', digits: '13800138000' },
  { typed: '8613800', digits: '8613800' },
])('"$typed" is the number $digits', ({ typed, digits }) => {
  expect(digitsOf(typed)).toBe(digits)
})
