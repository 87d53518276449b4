/*
 * Runs real parser output through `autoFillChanges` and checks which form fields change, which
 * input stays and which warnings remain. The small trees hold just the one country and the one
 * category that the sample text leads to.
 */
import { expect, test } from 'vitest'
import { autoFillChanges } from './autoFill'
import { emptyExhibition, type ExhibitionForm } from './exhibitionForm'
import { parseExhibitionText } from './text/parseExhibitionText'

const china = { id: 2, name: '中国' }
const asia = { id: 1, name: '亚洲' }
const trees = {
  regions: [{ ...asia, children: [china] }],
  categories: [{ id: 5, name: '消费品', children: [{ id: 6, name: '家具' }] }],
}
const text = '展会名称：华东家具展\n展会时间：2026年9月10日-13日\n展会地点：上海崧泽大道333号'

/**
 * `filledIn` is what the user has already entered; the other fields are empty.
 */
const fill = (filledIn: Partial<ExhibitionForm>, forced = false) =>
  autoFillChanges(parseExhibitionText(text), { ...emptyExhibition(), ...filledIn }, trees, forced)

test('fills empty fields from the text', () => {
  expect(fill({})).toEqual({
    keys: ['title', 'showtime', 'addr', 'area1', 'typecode1'],
    changes: {
      title: '华东家具展',
      startDate: '2026-09-10',
      endDate: '2026-09-13',
      place: { name: '上海崧泽大道333号', address: '上海崧泽大道333号', lat: 0, lng: 0 },
      region: [asia, china],
      category: [
        { id: 5, name: '消费品' },
        { id: 6, name: '家具' },
      ],
    },
    warnings: [],
  })
})

test('replaces what the user has filled in only when forced', () => {
  const filledIn = { title: '我的展会', region: [{ id: '9', name: '欧洲' }] }
  // "title" and "area1" are missing because they already have a value. A path counts as filled by
  // the id of its first level.
  expect(fill(filledIn).keys).toEqual(['showtime', 'addr', 'typecode1'])
  expect(fill(filledIn, true).changes).toMatchObject({ title: '华东家具展', region: [asia, china] })
})

test('keeps the coordinates of the same venue and the city of the same country when forced', () => {
  // The name differs from the text, but the address equals it. One match is enough to keep the
  // whole place with its coordinates.
  const place = { name: '东岸会展中心', address: '上海崧泽大道333号', lat: 31.19, lng: 121.3 }
  // The path begins with the found continent and country, so the city below them stays.
  const region = [asia, china, { id: 3, name: '上海市' }]
  expect(fill({ place, region }, true).changes).toMatchObject({ place, region })
})

test('warns about all fields that it has filled in, and about no others', () => {
  const found = parseExhibitionText('2026年10月8日，家具展开幕。预计观众10万人次，展商800家')
  const warningsWith = (filledIn: Partial<ExhibitionForm>): string[] =>
    autoFillChanges(found, { ...emptyExhibition(), ...filledIn }, trees, false).warnings
  const ofVisitors = '观众人数来自「预计 / 上届」表述，请核对'
  expect(warningsWith({})).toEqual([ofVisitors, '只识别到单个日期，结束日已按同一天填，请核对'])
  // With a start date, "showtime" is no longer filled, and its warning is dropped.
  expect(warningsWith({ startDate: '2026-10-08' })).toEqual([ofVisitors])
})
