/*
 * Checks how the fields of a record become the text, counts and share info of a homepage, and how
 * legacy addresses become homepage URLs.
 */
import { expect, test } from 'vitest'
import { cityLine, homepageOwner, homepageShareInfo } from './owner'
import { homepageTabUrl } from './tabRedirect'

test.each([
  ['北京', '北京市', '北京'],
  ['广东', '深圳', '广东 · 深圳'],
  ['', ' 深圳', '深圳'],
  [undefined, null, '暂无设置城市'],
])('the province %s and the city %s are shown as "%s"', (province, city, line) => {
  expect(cityLine(province, city)).toBe(line)
})

test('a hidden city is not shown, and legacy field names are read', () => {
  // A `cityIsPublic` of 0 hides the place, while a missing one counts as public.
  expect(homepageOwner({ city: '深圳', cityIsPublic: 0 }).place).toBe('')
  expect(homepageOwner({ city: '深圳' }).place).toBe('深圳')
  // A `fanCount` of 0 is falsy, so the count falls through to `fans`, which is 3. The numeric id
  // becomes text.
  expect(homepageOwner({ fanCount: 0, fans: 3, userid: 7 })).toMatchObject({ fanCount: 3, userId: '7' })
})

test('a user without a name and an avatar can be shared', () => {
  expect(homepageShareInfo(homepageOwner({ userId: 7 }))).toMatchObject({
    title: '用户的个人主页',
    imageUrl: '/static/img/user.png',
    msgType: 7,
    contactUserId: '7',
  })
})

test.each([
  ['/pages/mine/mine', 'pro', { page: 'yulan', x: '1' }, ['page', 'userId'], 'tab=pro&page=yulan'],
  [
    '/pages/user/user',
    'pro',
    { userId: '8', preview: '1' },
    ['userId', 'preview'],
    'tab=pro&userId=8&preview=1',
  ],
  ['/pages/mine/mine', 'no', {}, ['page'], 'tab=lord'],
] as const)('a legacy address redirects to %s with the tab %s', (page, tab, query, kept, expected) => {
  // `kept` is copied because `as const` makes it readonly. Its order sets the order after `tab`;
  // names without a value, such as `userId` in the first case, are left out.
  expect(homepageTabUrl(page, tab, query, [...kept])).toBe(`${page}?${expected}`)
})
