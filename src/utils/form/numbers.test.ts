import { expect, test, vi } from 'vitest'
import * as dialogs from '@/platform/dialogs'
import { cleanYuan } from './numbers'

vi.mock('@/platform/dialogs')

test.each([
  ['12.345', '12.34'],
  ['1.2.3', '1.23'],
  ['¥1,280.00', '1280.00'],
  ['12.', '12.'],
  ['面议', ''],
])('of "%s" stays the price "%s"', (typed, price) => {
  expect(cleanYuan(typed)).toBe(price)
  expect(dialogs.toast).not.toHaveBeenCalled()
})

test('a price above the limit becomes the limit, and the user reads why', () => {
  expect(cleanYuan('2000000')).toBe('1000000')
  expect(dialogs.toast).toHaveBeenCalledExactlyOnceWith('最多可填100万')
})
