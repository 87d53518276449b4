/*
 * Checks when a chat card requests its description from a fake server, which path it uses, and
 * what text ends up in the message. The recorded requests show both that a lookup happened and
 * that it wasn't repeated.
 */
import { expect, test } from 'vitest'
import { fakeServer, ok } from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import { loadCardDesc } from './cardLookups'
import { newMessage } from '../listedMessage'

const card = (content: string) => newMessage(1, null, { messageType: 2, content })

test.each([
  { content: '展会|12|exhibition', path: '/open/exhibition/detail' },
  { content: '展团|/pages/durad/pro_groupinfo?id=12|', path: '/open/group/publicDetail' },
  { content: '签证|/pages/durad/pro_visainfo?id=12|', path: '/open/visa/publicDetail' },
  { content: '活动|/pages/durad/activeinfo?id=12|', path: '/open/api/activity/detail/12' },
])('the card "$content" loads its description once, from $path', async ({ content, path: expected }) => {
  // The empty `content` is skipped in favour of `intro`, whose tags, entities and line break
  // become single spaces and plain characters.
  const requests = fakeServer(() => ok({ content: '', intro: '<p>三天&nbsp;&amp; 两夜</p>\n<p>同行</p>' }))
  const message = card(content)
  await loadCardDesc(message)
  // Sends nothing, since `_cardDesc` is already set.
  await loadCardDesc(message)
  expect(message._cardDesc).toBe('三天 & 两夜 同行')
  expect(requests.map(({ path }) => path)).toEqual([expected])
})

test('cards that need no description load none, and a failed lookup shows no toast', async () => {
  const requests = fakeServer(() => ({ status: 500 }))
  for (const content of [
    '图文|/pages/info/info?id=1|',
    '展会|12|{"type":"exhibition","desc":"三天"}',
    '网页|https://a.example|',
  ])
    await loadCardDesc(card(content))
  // Must come before the next lookup, which does send a request.
  expect(requests).toEqual([])

  const deleted = card('展会|12|exhibition')
  await loadCardDesc(deleted)
  // A failure stores "" rather than leaving undefined, so the same message isn't looked up again.
  expect([deleted._cardDesc, await shownToast()]).toEqual(['', ''])
})
