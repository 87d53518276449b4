import { expect, test } from 'vitest'
import { emptyBooker, emptyTraveler, orderError, stockError, totalOf } from './productOrder'

const traveler = { ...emptyTraveler(), name: '林小舟', cardNo: 'E1', phone: '13800000001' }
const booker = { ...emptyBooker(), name: '林小舟', phone: '13800000001' }

test.each([
  { travelers: [{ ...traveler, name: ' ' }], fault: '请填写出行人姓名' },
  { travelers: [{ ...traveler, name: '' }], isTour: true, fault: '请填写出行人1姓名' },
  { travelers: [traveler, { ...traveler, phone: '1380000000' }], fault: '请填写正确的出行人2联系电话' },
  { travelers: [{ ...traveler, cardNo: '' }], fault: '请填写出行人证件号码' },
  { travelers: [traveler], by: { ...booker, phone: '23800000001' }, fault: '请填写正确的预定人手机号' },
  { travelers: [traveler], by: { ...booker, phone: '' }, fault: '请填写预定人手机' },
  { travelers: [{ ...traveler, email: 'no address' }], fault: '' },
])('the form says "$fault"', ({ travelers, by = booker, isTour = false, fault }) => {
  expect(orderError(travelers, by, isTour)?.text ?? '').toBe(fault)
})

test('a total has no more decimals than its price', () => {
  expect(totalOf(99.9, 3)).toBe(299.7)
})

test('whoever wants more than is left learns how much that is', () => {
  expect([0, 2, 3].map((left) => stockError(left, 3))).toEqual([
    '该规格已售罄，请选择其他规格',
    '该规格仅剩2份，请减少数量',
    '',
  ])
})
