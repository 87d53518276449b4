/*
 * Checks how raw exhibition records become cards, with fallbacks for missing names and pictures,
 * and how a card's place and distance are joined into one text.
 */
import { expect, test } from 'vitest'
import { exhibitionCard, type ExhibitionRecord, placeAndDistance } from './exhibitionCard'

const [first, second] = ['https://a/1.jpg', 'https://a/2.jpg']

// `lordid` goes before `id`, and `followCount` before `lick` even when it is 0, so a zero must not
// count as missing. Blank entries in `coverImage` are skipped, whether it is an array or joined by
// semicolons.
test.each<{ record: ExhibitionRecord; card: object }>([
  { record: { lordid: 7, id: 9, lick: 12 }, card: { id: 7, name: '未命名展会', followCount: 12 } },
  { record: { id: 9, followCount: 0, lick: 12 }, card: { id: 9, followCount: 0 } },
  { record: { coverImage: ` ;${first};${second}` }, card: { coverImage: first } },
  { record: { coverImage: ['', second], nameEn: 'Toys' }, card: { coverImage: second, title2: 'Toys' } },
  { record: { coverImage: '' }, card: { coverImage: '/static/img/bg01.png', participantAvatars: [] } },
  { record: { participantAvatars: ['null'] }, card: { participantAvatars: ['/static/img/user.png'] } },
])('$record shows as $card', ({ record, card }) => {
  // Compares only the fields listed in the row.
  expect(exhibitionCard(record, { name: '未命名展会' })).toMatchObject(card)
})

test.each([
  { record: { cityName: '上海', distance: '3.2km' }, text: '上海 · 3.2km' },
  { record: { distance: '3.2km' }, text: '3.2km' },
  { record: { location: '东岸会展中心' }, text: '东岸会展中心' },
  { record: {}, text: '未知地点' },
])('the place of $record is shown as "$text"', ({ record, text }) => {
  // The separator appears only if both parts are known.
  expect(placeAndDistance(exhibitionCard(record))).toBe(text)
})
