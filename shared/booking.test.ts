import { expect, test } from 'vitest'
import { boothError, emptyBoothForm, emptyVisitor, ticketError } from './booking'

const visitor = { ...emptyVisitor(), comname: '一苇工作室', lxrname: '林小舟', lxrphone: '13800000001' }
const booth = { ...emptyBoothForm(), ...visitor, zhantype: '标摊', zhanmianji: '18' }

test.each([
  { change: {}, fault: '' },
  { change: { lxrphone: ' 13800000001 ' }, fault: '' },
  { change: { cardtype: '护照' }, fault: '' },
  { change: { comname: '  ', lxrname: '' }, fault: '请填写观展人2的公司名称' },
  { change: { lxrname: ' ' }, fault: '请填写观展人2的姓名' },
  { change: { lxrphone: '' }, fault: '请填写观展人2的手机号' },
  { change: { lxrphone: '1380000000' }, fault: '请填写正确的观展人2手机号' },
  { change: { lxrphone: '23800000001' }, fault: '请填写正确的观展人2手机号' },
  { change: { cardno: 'E1' }, fault: '请选择观展人2的证件类型' },
])('a second visitor with $change: "$fault"', ({ change, fault }) => {
  expect(ticketError([visitor, { ...visitor, ...change }])?.text ?? '').toBe(fault)
})

test('twenty people can come at once', () => {
  const group = Array<typeof visitor>(20).fill(visitor)
  expect(ticketError(group)?.text ?? '').toBe('')
  expect(ticketError([...group, emptyVisitor()])?.text ?? '').toBe('单次最多添加20位观展人')
})

test.each([
  { change: {}, fault: '' },
  { change: { lxrphone: '6212345' }, fault: '' },
  { change: { lxrphone: '621234', lxrname: '' }, fault: '请输入正确的联系电话' },
  { change: { lxrphone: '', lxrname: '' }, fault: '请输入联系电话' },
  { change: { lxrname: '' }, fault: '请输入联系人姓名' },
  { change: { comname: ' ' }, fault: '请输入参展公司名称' },
  { change: { zhantype: '' }, fault: '请输入展位类型' },
  { change: { zhanmianji: '' }, fault: '请输入展位面积' },
  { change: { cardno: 'E1' }, fault: '请选择证件类型' },
])('a booth with $change: "$fault"', ({ change, fault }) => {
  expect(boothError({ ...booth, ...change })?.text ?? '').toBe(fault)
})
