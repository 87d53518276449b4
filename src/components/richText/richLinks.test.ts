/*
 * Checks how a text is cut into links and how a tapped name finds its page. `push` is a spy, so
 * the tests read the URL that would have opened, and `fakeServer` supplies the search results.
 * Names that were found stay cached in `richLinks` from one test to the next, so a test that
 * expects a request needs a name that no earlier test has resolved.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as navigation from '@/platform/navigation'
import { fakeServer, deferredReply, ok } from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import { openTopicByName, openUserByNickname, parseSegments } from './richLinks'

const push = vi.spyOn(navigation, 'push').mockResolvedValue(true)

// `void` matters: Vitest would take the mock that `mockClear` returns for a cleanup function and
// call it after the test.
beforeEach(() => void push.mockClear())

// Text that only resembles a link stays plain: the `@` in an address, a blank topic, an unclosed
// one and one of 31 characters.
test.each([
  ['去#展会攻略#看看@小王', 'text:去 topic:展会攻略 text:看看 user:小王'],
  ['#布展 @小王#', 'topic:布展 @小王'],
  ['联系 Anna <anna@firm.com>', 'text:联系 Anna <anna@firm.com>'],
  ['# # 和 #没完', 'text:# # 和 #没完'],
  [`#${'长'.repeat(31)}#`, `text:#${'长'.repeat(31)}#`],
  ['@Ann-Li. 到了', 'user:Ann-Li. text: 到了'],
  ['', ''],
])('%s is split into "%s"', (text, parts) => {
  expect(
    parseSegments(text)
      .map(({ type, value }) => `${type}:${value}`)
      .join(' '),
  ).toBe(parts)
})

test('a topic opens by its exact name, else the first result, and each name is looked up once', async () => {
  const seen = fakeServer(() =>
    ok([
      { talkid: 1, talkname: '看展' },
      { talkid: 2, talkname: '攻略 ', urlimg: 'a/b' },
      { talkid: 3, talkname: 'R&D 50%?' },
    ]),
  )
  expect(await openTopicByName(' 攻略')).toBe(true)
  await openTopicByName('攻略')
  await openTopicByName('r&d 50%?')
  await openTopicByName('看')
  expect(push.mock.calls.map(([url]) => url)).toEqual([
    '/pages/index/index_huati_info?talkid=2&talkname=%E6%94%BB%E7%95%A5%20&urlimg=a%2Fb',
    '/pages/index/index_huati_info?talkid=2&talkname=%E6%94%BB%E7%95%A5%20&urlimg=a%2Fb',
    '/pages/index/index_huati_info?talkid=3&talkname=R%26D%2050%25%3F',
    '/pages/index/index_huati_info?talkid=1&talkname=%E7%9C%8B%E5%B1%95',
  ])
  // Four opens need three requests, because the padded first name is cached under its trimmed
  // form.
  expect(seen).toHaveLength(3)
})

// An exact name beats a longer one. Without an exact match, the longest name that begins with the
// text wins, here three characters over two.
test.each([
  {
    name: '小王',
    users: [
      { userId: 1, nickname: '小王子' },
      { userId: 2, nickname: '小王' },
    ],
    opened: '2',
  },
  {
    name: '林',
    users: [
      { userId: 3, nickname: '林舟' },
      { addcode: 4, addname: '林小舟' },
    ],
    opened: '4',
  },
])('@$name opens the user $opened', async ({ name, users, opened }) => {
  fakeServer(() => ok({ list: users }))
  expect(await openUserByNickname(name)).toBe(true)
  expect(push).toHaveBeenCalledWith(`/pages/user/user?userId=${opened}`)
})

test('a name with a space opens the right user, although the link ends at the space', async () => {
  fakeServer(() =>
    ok([
      { userId: 6, nickname: 'Anna' },
      { userId: 7, nickname: 'Anna Li' },
    ]),
  )
  // `value` is just `Anna`, which matches user 6 exactly. `names` puts longer candidates first, so
  // `Anna Li` wins.
  const [{ value, names }] = parseSegments('@Anna Li 来了')
  await openUserByNickname(value, names)
  expect(push).toHaveBeenCalledExactlyOnceWith('/pages/user/user?userId=7')
})

test('race condition: a link opens nothing after a tap on another link or after leaving the page', async () => {
  const first = deferredReply<ReturnType<typeof ok>>()
  fakeServer(({ path }) => (path.endsWith('users') ? first.reply : ok([{ talkid: 9, talkname: '新馆' }])))
  const user = openUserByNickname('小林')
  expect(await openTopicByName('新馆')).toBe(true)
  first.give(ok({ list: [{ userId: 5, nickname: '小林' }] }))
  expect(await user).toBe(false)

  const topic = openTopicByName('新馆二号')
  // The page changes after the call has noted the current one but before it gets its reply, so the
  // topic is found and still not opened.
  const pages = vi.spyOn(navigation, 'pages').mockReturnValue([{} as navigation.PageHandle])
  expect(await topic).toBe(false)
  expect(push).toHaveBeenCalledTimes(1)
  pages.mockRestore()
})

test('an unknown name and a failed search show a toast and are looked up again', async () => {
  // The nickname contains the wanted name but doesn't begin with it, so nothing is cached and the
  // next call asks again.
  fakeServer(() => ok({ list: [{ userId: 1, nickname: '老王' }] }))
  expect(await openUserByNickname('王')).toBe(false)
  expect(await shownToast()).toBe('未找到该用户')

  fakeServer(() => 'no reply')
  expect(await openUserByNickname('王')).toBe(false)
  expect(await shownToast()).toBe('用户主页打开失败，请稍后重试')
  expect(await openTopicByName('王')).toBe(false)
  expect(await shownToast()).toBe('话题打开失败，请稍后重试')
  expect(push).not.toHaveBeenCalled()
})
