/*
 * Checks which rows a card yields for its owner and for others, and how a missing selection
 * differs from an empty one.
 */
import { expect, test } from 'vitest'
import { cardRows, showsOnCard } from './businessCard'

const card = {
  company: '禾木',
  business1: '家居',
  business2: '设计',
  city: '杭州市',
  phone: '',
  email: 'a@b.example',
}

test('a card shows the chosen fields in their order, and empty contact fields only to its owner', () => {
  const cardVisibleCustom = ['region', 'industry', 'avatar', 'phone', 'email', 'bio', 'unknown']
  const rows = (isOwn: boolean) => cardRows({ ...card, cardVisibleCustom }, isOwn).map(({ value }) => value)
  // "avatar" and "unknown" have no entry in `VALUES`, so they give no row. The last '' is the
  // missing bio: it isn't a contact, so others see it, unlike the empty phone.
  expect(rows(false)).toEqual(['杭州市', '家居 / 设计', 'a@b.example', ''])
  expect(rows(true)).toEqual(['杭州市', '家居 / 设计', '', 'a@b.example', ''])
  expect(showsOnCard({ cardVisibleCustom }, 'name')).toBe(false)
})

test('the owner of a card sees no field that they cannot fill in', () => {
  const cardVisibleCustom = ['phone', 'wechat', 'linkedin']
  const labels = cardRows({ cardVisibleCustom, wechat: 'bai' }, true).map(({ label }) => label)
  expect(labels).toEqual(['手机号', '微信'])
})

test('a card without a selection shows the basic fields, one with an empty selection none', () => {
  expect(cardRows(card, false).map(({ label }) => label)).toEqual(['公司', '职位', '身份', '行业'])
  expect(showsOnCard(card, 'name')).toBe(true)
  expect(cardRows({ ...card, cardVisibleCustom: [] }, false)).toEqual([])
})
