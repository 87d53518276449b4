/*
 * Checks how content strings joined by "|" are read back into a card's type and id, its details, a
 * voice duration and a file name. One table runs type and id on the same card, and a second test
 * feeds in truncated or absent parts.
 */
import { expect, test } from 'vitest'
import { getCardIdFromContent, getCardMeta, getCardType, getFileName, getVoiceDuration } from './contents'

// The third part decides the type, directly or through its JSON. If it is `lord`, empty or broken,
// the link decides; an unknown link leaves `lord`, or `exhibition` when nothing was given.
test.each([
  { card: '', type: 'exhibition', id: '' },
  { card: '展会|123|exhibition', type: 'exhibition', id: '123' },
  { card: '网页|https://a.example/x', type: 'exhibition', id: '' },
  { card: '图文|/pages/info/info?id=7&from=x|{"type":"', type: 'txt', id: '7' },
  { card: '视频|/pages/info/video?id=8|lord', type: 'video', id: '8' },
  { card: '主页|/pages/user/user?userId=9|lord', type: 'user', id: '' },
  { card: '旧卡片|/pages/other|lord', type: 'lord', id: '' },
  { card: '问答|/pages/info/info?id=3|{"type":"wenda","desc":"早"}', type: 'wenda', id: '3' },
  { card: '活动|/pages/durad/activeinfo?a=1&id=4|', type: 'activity', id: '4' },
  { card: '旧活动|活动|55', type: '55', id: '55' },
])('the card "$card" shares $type $id', ({ card, type, id }) => {
  expect([getCardType(card), getCardIdFromContent(card)]).toEqual([type, id])
})

test('missing or broken parts get default values', () => {
  expect(getCardMeta({ content: '标题|/pages/x|{"type":' })).toEqual({})
  expect(['||', '|12|', undefined].map(getVoiceDuration)).toEqual(['0', '12', '0'])
  expect(['清单.txt|20', '|20', undefined].map(getFileName)).toEqual(['清单.txt', '文件', '文件'])
})
