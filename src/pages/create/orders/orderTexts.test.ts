/*
 * Pins down how orders are worded: masked document numbers, fees, prices and statuses, with the
 * edge cases of each.
 */
import { expect, test } from 'vitest'
import { maskCardNo } from '#shared/cardNumbers'
import { feeText, listStatus, priceOf, unitFeeText } from './orderTexts'

// Up to five characters stay readable. Of 18, the first and the last four remain, with 13
// asterisks between them.
test.each([
  ['', ''],
  ['1234', '1234'],
  ['E1234', 'E1234'],
  ['310101199001011234', '3*************1234'],
])('masks document number "%s" as "%s"', (cardNo, shown) => {
  expect(maskCardNo(cardNo)).toBe(shown)
})

// Zero is a fee, not a missing one. Numeric strings are formatted like numbers.
test.each([
  [undefined, ''],
  [0, '0'],
  [1000, '1000'],
  ['199.8', '199.80'],
  ['面议', '面议'],
])('a fee of %j is shown as "%s"', (fee, text) => {
  expect(feeText(fee)).toBe(text)
})

test.each([
  [0, '免费'],
  [199.5, '¥199.5'],
])('a price of %j is shown as "%s"', (fee, text) => {
  expect(priceOf(fee)).toBe(text)
})

test('without a unit price, the total is divided by the number of people', () => {
  expect(unitFeeText({ orderFee: 1000, renNum: 3 })).toBe('333.33')
  // No people means no unit price, rather than a division by zero.
  expect(unitFeeText({ orderFee: 1000, renNum: 0 })).toBe('')
})

test('a status unknown to the app is shown with the text of the server, or its number', () => {
  expect(listStatus({ statusId: 7, statusName: '退款审核中' })).toBe('退款审核中')
  expect(listStatus({ statusId: 5, statusName: '' })).toBe('5')
})
