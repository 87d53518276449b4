/*
 * Checks on plain objects how applications are read from replies that vary in names and format:
 * finding the list, choosing the latest record, merging in its details and extracting the values
 * for a form.
 */
import { expect, test } from 'vitest'
import {
  extractApplicationList,
  extractGr,
  extractQy,
  fillBlankFields,
  pickLatestApplication,
  rejectReasonOf,
} from './records'

// A null `list` is passed over for `records`, and a reply without an array gives an empty list
// instead of an error.
test.each([
  { reply: { data: [{ id: 1 }] }, found: 1 },
  { reply: { data: { list: null, records: [{ id: 1 }, { id: 2 }] } }, found: 2 },
  { reply: { data: { total: 0 } }, found: 0 },
  { reply: null, found: 0 },
])('$reply contains $found applications', ({ reply, found }) => {
  expect(extractApplicationList(reply)).toHaveLength(found)
})

// Ids are compared as numbers: '12' beats 3, while 'x99' isn't a number and counts as 0. In the
// last case both ids count as 0, so the creation time decides.
test.each([
  {
    rule: 'the one of its kind with the highest id',
    list: [
      { id: 5, type: 'gr' },
      { id: 7, type: 'qy' },
      { id: 9, type: 'person' },
    ],
    id: 9,
  },
  {
    rule: 'the one with the highest id, if no record has a kind',
    list: [{ id: 3 }, { id: '12' }, { id: 'x99' }],
    id: '12',
  },
  { rule: 'undefined, if all are of other kinds', list: [{ id: 3, type: 'js' }, { id: 4 }], id: undefined },
  {
    rule: 'the newest one, if there are no ids',
    list: [
      { type: '个人认证', createTime: '2026-01-05 10:00' },
      { type: 1, create_date: '2026-02-05 10:00', id: 0 },
    ],
    id: 0,
  },
])('the latest personal application is $rule', ({ list, id }) => {
  expect(pickLatestApplication(list, 'gr')?.id).toBe(id)
})

test('a detail record fills only the blank fields of a list entry', () => {
  const entry = { id: 1, realname: ' ', idcard: '31' }
  const record = fillBlankFields(entry, {
    realname: '林小舟',
    idcard: '99',
    auditRemark: '不清晰',
    reason: ' ',
  })
  // The blank `reason` of the details isn't copied, so the reject reason comes from `auditRemark`,
  // a later alias.
  expect(record).toEqual({ id: 1, realname: '林小舟', idcard: '31', auditRemark: '不清晰' })
  expect(rejectReasonOf(record)).toBe('不清晰')
})

// The first picture in `idcardBack` is empty, so the next filled alias, `backImg`, is used and
// 'c.jpg' is never considered.
test('a field is found in any spelling, and the first of several pictures is used', () => {
  const record = {
    ID_CARD: 31,
    'id-card-valid': ' 2020/01/05 - 长期 ',
    realName: null,
    userName: '林小舟',
    idcard_front: 'a.jpg;b.jpg',
    idcardBack: ['', 'c.jpg'],
    backImg: ['d.jpg'],
  }
  expect(extractGr(record)).toEqual({
    realname: '林小舟',
    idcard: '31',
    idcardValid: '2020/01/05 - 长期',
    idcardFront: 'a.jpg',
    idcardBack: 'd.jpg',
  })
})

// Without a "|", `idcardValid` holds only the period of the ID card, and the other one is read
// from its own field.
test.each([
  { record: { idcardValid: '2020 - 长期 | 2021 - 2031' }, terms: ['2020 - 长期', '2021 - 2031'] },
  {
    record: { idcardValid: '2021 - 2031', valid_date: '2020 - 长期' },
    terms: ['2020 - 长期', '2021 - 2031'],
  },
  { record: { legalIdcardValid: '2021 - 2031' }, terms: ['', '2021 - 2031'] },
])('$record has the validity periods $terms', ({ record, terms }) => {
  const { validDate, idcardValid } = extractQy(record)
  expect([validDate, idcardValid]).toEqual(terms)
})
