/*
 * Checks which message type, content and picture a share turns into. The content is compared as
 * exact text, so the order of the metadata's keys counts as well.
 */
import { expect, test } from 'vitest'
import { cardMeta, shareCardMessage } from './cards'

const NO_META = '{"type":"","authorName":"","authorAvatar":"","authorDesc":"","desc":""}'
const THUMB = '/static/img/share-thumb.jpg'

// A `msgType` of '7' works like the number 7. `cardName` wins over `title`, and without a
// `contactUserId` the content still ends in "|".
test.each([
  { info: { title: 'a', href: 'http://b' }, card: [2, `a|http://b|${NO_META}`, THUMB] },
  { info: {}, card: [2, `||${NO_META}`, THUMB] },
  { info: { msgType: '7', title: 'X|9', contactUserId: 5, imageUrl: 'x.jpg' }, card: [7, 'X｜9|5', 'x.jpg'] },
  { info: { msgType: 7, cardName: 'Y', title: 'X' }, card: [7, 'Y|', THUMB] },
])('$info becomes the card $card', ({ info, card }) => {
  const { messageType, content, imageUrl } = shareCardMessage(info)
  expect([messageType, content, imageUrl]).toEqual(card)
})

test('a "|" in the metadata doesn\'t split the message, and is restored by parsing', () => {
  const text = cardMeta({ desc: 'a|b' })
  expect(text).not.toContain('|')
  expect(JSON.parse(text)).toEqual({ desc: 'a|b' })
})
