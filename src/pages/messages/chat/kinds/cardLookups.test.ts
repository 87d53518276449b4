import { expect, test } from 'vitest'
import { fakeServer, ok } from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import { loadCardDesc } from './cardLookups'
import { newMessage } from '../listedMessage'

const card = (content: string) => newMessage(1, null, { messageType: 2, content })

test.each([
  { content: '展会|12|exhibition', asks: '/open/exhibition/detail' },
  { content: '展团|/pages/durad/pro_groupinfo?id=12|', asks: '/open/group/publicDetail' },
  { content: '签证|/pages/durad/pro_visainfo?id=12|', asks: '/open/visa/publicDetail' },
  { content: '活动|/pages/durad/activeinfo?id=12|', asks: '/open/api/activity/detail/12' },
])('the card "$content" is described once by $asks', async ({ content, asks }) => {
  const seen = fakeServer(() => ok({ content: '', intro: '<p>三天&nbsp;&amp; 两夜</p>\n<p>同行</p>' }))
  const message = card(content)
  await loadCardDesc(message)
  await loadCardDesc(message)
  expect(message._cardDesc).toBe('三天 & 两夜 同行')
  expect(seen.map(({ path }) => path)).toEqual([asks])
})

test('what says enough is not looked up, and what has gone is no reason for a word', async () => {
  const seen = fakeServer(() => ({ status: 500 }))
  for (const content of [
    '图文|/pages/info/info?id=1|',
    '展会|12|{"type":"exhibition","desc":"三天"}',
    '网页|https://a.example|',
  ])
    await loadCardDesc(card(content))
  expect(seen).toEqual([])

  const gone = card('展会|12|exhibition')
  await loadCardDesc(gone)
  expect([gone._cardDesc, await shownToast()]).toEqual(['', ''])
})
