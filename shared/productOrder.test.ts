/*
 * Checks the error texts of the order form, the total price and the stock limit. Each form case
 * changes one field of valid sample data.
 */
import { expect, test } from 'vitest'
import { emptyBooker, emptyTraveler, orderError, stockError, totalOf } from './productOrder'

const traveler = { ...emptyTraveler(), name: '林小舟', cardNo: 'E1', phone: '13800000001' }
const booker = { ...emptyBooker(), name: '林小舟', phone: '13800000001' }

// Two travellers are numbered even without `isTour`, and a malformed email breaks no rule.
test.each([
  { travelers: [{ ...traveler, name: ' ' }], error: '请填写出行人姓名' },
  { travelers: [{ ...traveler, name: '' }], isTour: true, error: '请填写出行人1姓名' },
  { travelers: [traveler, { ...traveler, phone: '1380000000' }], error: '请填写正确的出行人2联系电话' },
  { travelers: [{ ...traveler, cardNo: '' }], error: '请填写出行人证件号码' },
  {
    travelers: [traveler],
    orderedBy: { ...booker, phone: '23800000001' },
    error: '请填写正确的预定人手机号',
  },
  { travelers: [traveler], orderedBy: { ...booker, phone: '' }, error: '请填写预定人手机' },
  { travelers: [{ ...traveler, email: 'no address' }], error: '' },
])('the order form shows "$error"', ({ travelers, orderedBy = booker, isTour = false, error }) => {
  // A valid form gives undefined, which becomes "" to match the last row.
  expect(orderError(travelers, orderedBy, isTour)?.text ?? '').toBe(error)
})

test('a total has no floating-point error', () => {
  // 9990 fen × 3 = 29970 fen, which is 299.7 yuan.
  expect(totalOf(99.9, 3)).toBe(299.7)
})

test('a quantity above the stock gets an error with what is left', () => {
  // Three are wanted each time, so a stock of exactly three is enough.
  expect([0, 2, 3].map((left) => stockError(left, 3))).toEqual([
    '该规格已售罄，请选择其他规格',
    '该规格仅剩2份，请减少数量',
    '',
  ])
})
