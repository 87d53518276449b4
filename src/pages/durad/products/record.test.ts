/*
 * Checks how the readers in `record.ts` turn server records with varying field names into the
 * values that the pages show. The cases concentrate on fallbacks: nested against flat records,
 * blank fields, zeros and text that isn't a number.
 */
import { expect, test } from 'vitest'
import { costsOf, documentsOf, merchantOf, seatsOf, suggestionsOf, visaFacts } from './record'

test('a nested visa record replaces the fields beside it', () => {
  const { facts, area } = visaFacts({
    visatype: '旅游签证',
    visa: { visayouxiaoqi: '', expiryDate: '3个月', entries: 0 },
  })
  // The outer `visatype` is ignored because a nested record exists. The blank `visayouxiaoqi`
  // gives way to `expiryDate`, and 0 entries are shown as "--".
  expect(Object.fromEntries(facts.map(({ label, value }) => [label, value]))).toMatchObject({
    签证类型: '--',
    有效期: '3个月',
    入境次数: '--',
  })
  expect(area).toBe('')
})

test('documents are originals or copies, and one copy is the default', () => {
  const requiredDocs = [
    { name: '护照', filetype: '护照原件' },
    { name: '照片', filenum: 2 },
  ]
  expect(documentsOf({ files: [], requiredDocs })).toMatchObject([
    { name: '护照', isOriginal: true, copies: 1, sample: '' },
    { name: '照片', isOriginal: false, copies: 2 },
  ])
})

// A blank `groupTotal` falls through to `maxnum`, but an `addnum` of 0 is a real capacity and
// stays 0. Text such as "many" counts as 0 seats.
test.each([
  { record: { groupTotal: '', maxnum: 20, addnum: 0 }, total: 20, waitingTotal: 0 },
  { record: { groupTotal: 'many' }, total: 0, waitingTotal: undefined },
])('$record means $total seats and a waiting list of $waitingTotal', ({ record, ...seats }) => {
  expect(seatsOf(record)).toMatchObject(seats)
})

test('costs may be one text or several, and a label that repeats its text is dropped', () => {
  const costIncludes = [{ label: '机票', content: '机票' }]
  expect(costsOf({ costIncludes, costExcludes: '签证费' })).toEqual({
    included: [{ label: '', content: '机票' }],
    excluded: ['签证费'],
  })
  expect(costsOf({})).toEqual({ included: [], excluded: [] })
})

test('a merchant without a user id has a homepage but no chat', () => {
  expect(merchantOf({ merchant: { id: 7 } })).toMatchObject({ id: 7, chatId: '' })
})

test('a suggestion shows price and sales, and knows whether it is a tour', () => {
  // `recommendList` is null, so `guessLike` is read. The type "tuanti" is what makes the item a
  // tour.
  const guessLike = [{ lordid: 5, title: 'A&amp;B', price: '99.50', sales: 12_300, type: 'tuanti' }]
  expect(suggestionsOf({ recommendList: null, guessLike })).toMatchObject([
    { id: 5, name: 'A&B', note: '¥99.5 · 已售1.2万', isTour: true },
  ])
})
