/*
 * Checks the texts, sizes and links that are derived for the cards of a user's own items: cover
 * heights, distances and the form in which a draft opens. Records are mostly passed through
 * ownCard first, so the tests cover its parsing too.
 */
import { expect, test } from 'vitest'
import type { OwnListItem, OwnItemKind } from '@/api/mine'
import { coverHeight, draftEditorUrl, ownCard, distanceLabel, formatKm } from './ownCards'

// Covers are scaled to a width of 176 px: 176 × 1000 / 750 gives 235. The screenshot would be 1760
// px high and is capped at 352. Without a width, the height is used unscaled.
test.each([
  { what: 'a portrait', imgWidth: 750, imgHeight: 1000, height: 235 },
  { what: 'an image of unknown width', imgWidth: 0, imgHeight: 300, height: 300 },
  { what: 'an image of unknown size', imgWidth: null, imgHeight: null, height: 240 },
  { what: 'a long screenshot', imgWidth: 100, imgHeight: 1000, height: 352 },
])('the cover of $what is $height px high', ({ imgWidth, imgHeight, height }) => {
  expect(coverHeight({ imgWidth, imgHeight })).toBe(height)
})

// The unit is chosen before rounding, so 0.9996 gives "1000m" and not "1km". Likewise, 9.96 is
// rounded to one decimal, which leaves 10.
test.each([
  [0.4, '400m'],
  [0.9996, '1000m'],
  [2.36, '2.4km'],
  [3, '3km'],
  [9.96, '10km'],
  [12.6, '13km'],
])('%s km is shown as %s', (km, text) => {
  expect(formatKm(km)).toBe(text)
})

test('an activity shows its distance only if both positions are known', () => {
  const here = { latitude: 31.19, longitude: 121.3 }
  // Coordinates are typed as unknown because records may hold strings, null or text that isn't a
  // number.
  const activityAt = (locationLat: unknown, locationLng: unknown) =>
    ownCard({ id: 1, locationLat, locationLng } as OwnListItem, 'activity', '').activity!
  // The points are 0.01° of longitude apart, which is about 0.951 km at this latitude.
  expect(distanceLabel(activityAt('31.19', '121.31'), here)).toBe('951m')
  expect(distanceLabel(activityAt('31.19', '121.31'), null)).toBe('')
  expect(distanceLabel(activityAt(null, null), here)).toBe('')
  expect(distanceLabel(activityAt('near', ''), here)).toBe('')
})

// The meaning of typeid depends on the kind: 1 is a question among works but a group tour among
// products.
test.each<[OwnItemKind, OwnListItem, string]>([
  ['work', { lordid: 7, typeid: 35 }, '/pages/post/post_video4?lordid=7'],
  ['work', { lordid: 7, typeid: 1 }, '/pages/post/post_wenda1?lordid=7'],
  ['work', { lordid: 7, typeid: 31 }, '/pages/post/post_lord4?lordid=7'],
  ['zhan', { id: 7, typeid: 2 }, '/pages/post/post_zhan?id=7'],
  ['product', { id: 7, typeid: 1 }, '/pages/post/post_group?id=7'],
  ['product', { id: 7, typeid: 2 }, '/pages/post/post_visa?id=7'],
  ['activity', { id: 7 }, '/pages/post/post_activity?id=7'],
])('a draft of kind "%s" (%o) opens in its form', (kind, item, url) => {
  expect(draftEditorUrl(ownCard(item, kind, '未命名草稿'))).toBe(url)
})
