/*
 * Checks which error a ticket or booth form reports first. Each row changes a few fields of a
 * valid form, and an empty `error` means that the form passes. Rows with two faults pin the order
 * of the rules.
 */
import { expect, test } from 'vitest'
import { boothError, emptyBoothForm, emptyVisitor, ticketError } from './booking'

/**
 * Valid without `cardtype` and `cardno`: a type alone is fine, but a number needs its type.
 */
const visitor = { ...emptyVisitor(), comname: '一苇工作室', lxrname: '林小舟', lxrphone: '13800000001' }
const booth = { ...emptyBoothForm(), ...visitor, zhantype: '标摊', zhanmianji: '18' }

test.each([
  { change: {}, error: '' },
  { change: { lxrphone: ' 13800000001 ' }, error: '' },
  { change: { cardtype: '护照' }, error: '' },
  { change: { comname: '  ', lxrname: '' }, error: '请填写观展人2的公司名称' },
  { change: { lxrname: ' ' }, error: '请填写观展人2的姓名' },
  { change: { lxrphone: '' }, error: '请填写观展人2的手机号' },
  { change: { lxrphone: '1380000000' }, error: '请填写正确的观展人2手机号' },
  { change: { lxrphone: '23800000001' }, error: '请填写正确的观展人2手机号' },
  { change: { cardno: 'E1' }, error: '请选择观展人2的证件类型' },
])('a second visitor with $change gets the error "$error"', ({ change, error }) => {
  // The first visitor stays valid, so the message must name number 2.
  expect(ticketError([visitor, { ...visitor, ...change }])?.text ?? '').toBe(error)
})

test('a booking has at most twenty visitors', () => {
  const group = Array<typeof visitor>(20).fill(visitor)
  expect(ticketError(group)?.text ?? '').toBe('')
  // The 21st visitor is empty and breaks other rules too, which shows that the limit is reported
  // before them.
  expect(ticketError([...group, emptyVisitor()])?.text ?? '').toBe('单次最多添加20位观展人')
})

// Seven digits pass here, unlike for a ticket, and six don't. The phone is checked before the
// name, so its error wins when both are wrong.
test.each([
  { change: {}, error: '' },
  { change: { lxrphone: '6212345' }, error: '' },
  { change: { lxrphone: '621234', lxrname: '' }, error: '请输入正确的联系电话' },
  { change: { lxrphone: '', lxrname: '' }, error: '请输入联系电话' },
  { change: { lxrname: '' }, error: '请输入联系人姓名' },
  { change: { comname: ' ' }, error: '请输入参展公司名称' },
  { change: { zhantype: '' }, error: '请输入展位类型' },
  { change: { zhanmianji: '' }, error: '请输入展位面积' },
  { change: { cardno: 'E1' }, error: '请选择证件类型' },
])('a booth with $change gets the error "$error"', ({ change, error }) => {
  expect(boothError({ ...booth, ...change })?.text ?? '').toBe(error)
})
