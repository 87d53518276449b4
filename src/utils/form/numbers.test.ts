/*
 * Runs typed texts through cleanYuan and isCount, with the dialogs mocked so that a toast can be
 * counted instead of shown.
 */
import { expect, test, vi } from 'vitest'
import * as dialogs from '@/platform/dialogs'
import { cleanYuan, isCount } from './numbers'

vi.mock('@/platform/dialogs')

// In "0,125" the comma follows a lone leading 0, so it stays as the decimal separator and the
// third decimal is cut.
test.each([
  ['12.345', '12.34'],
  ['1.2.3', '1.23'],
  ['¥1,280.00', '1280.00'],
  ['1,000,000', '1000000'],
  ['0,125', '0,12'],
  ['12.', '12.'],
  ['.', '0.'],
  ['.85', '0.85'],
  ['10.0', '10.0'],
  ['1,', '1,'],
  ['１２。5', '12.5'],
  ['１２，８', '12,8'],
  ['面议', ''],
])('"%s" is cleaned to "%s"', (typed, number) => {
  expect(cleanYuan(typed)).toBe(number)
  expect(dialogs.toast).not.toHaveBeenCalled()
})

test('a price above the limit is replaced by the limit, with a toast', () => {
  expect(cleanYuan('2000000')).toBe('1000000')
  expect(dialogs.toast).toHaveBeenCalledExactlyOnceWith('最多可填100万')
})

test.each([
  ['15', true],
  ['10.0', true],
  ['1.5', false],
  ['0', false],
  ['', false],
])('"%s" is a valid count: %s', (typed, isValid) => {
  expect(isCount(typed)).toBe(isValid)
})
