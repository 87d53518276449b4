/*
 * Checks how the links stored in notices become app URLs, ids for favourites and post URLs. An app
 * with two pages is started first, then tables of links go straight into the three functions.
 */
import { expect, test } from 'vitest'
import * as navigation from '@/platform/navigation'
import { postUrlOf, messageTargetId, resolveMessageUrl } from './noticeLinks'

// Only the second page gets `opensByLink`, which is why a like of the video page keeps its URL
// below and one of the index page gives undefined despite its id.
navigation.startApp(
  {},
  ['pages/index/index', 'pages/info/video'].map((path, i) => ({
    path,
    title: '',
    isEntry: !i,
    opensByLink: i > 0,
    load: async () => ({ default: {} }),
  })),
)

// The first two rows differ in the slash after "txt" and must reach different pages. "展会 id:42" is
// no path, so its id goes to the default page.
test.each([
  ['https://baizhou.example/info/txt/?id=5', '/pages/info/info?id=5'],
  ['/Info/Txt?id=5', '/pages/info/wenda?id=5'],
  ['/user/info?id=9', '/pages/user/user?userId=9'],
  ['/user/info/?id=9', '/pages/user/user?userId=9'],
  ['https://baizhou.example/x#/pages/durad/activeinfo?id=3', '/pages/durad/activeinfo?id=3'],
  ['/Info/Show?id=8', '/pages/info/zhan?id=8'],
  ['/info/show/?id=8', '/pages/info/zhan?id=8'],
  ['展会 id:42', '/pages/info/zhan?id=42'],
  ['欢迎', ''],
])('a system notice with the link "%s" opens "%s"', (link, url) => {
  expect(resolveMessageUrl(link, 'system')).toBe(url)
})

test('a link that is only an id opens an activity in the activity notices', () => {
  expect(resolveMessageUrl('id:42', 'activity')).toBe('/pages/durad/activeinfo?id=42')
})

// "lordid=8" gives 0 because the id must directly follow "?" or "&" here.
test.each([
  ['/info/show?id=8', 8],
  ['/pages/info/zhan?lordid=8', 0],
  ['/pages/mine/order?id=8', 0],
])('the notice link "%s" leads to exhibition %i, which can become a favourite (0: none)', (link, id) => {
  expect(messageTargetId(link, 'system')).toBe(id)
})

test.each([
  ['/pages/info/video?id=7', '/pages/info/video?id=7'],
  ['https://baizhou.example/old?lordid=7', '/pages/info/info?id=7'],
  ['/pages/index/index?id=7', undefined],
  ['', undefined],
])('a like of "%s" opens %s', (link, page) => {
  expect(postUrlOf({ link })).toBe(page)
})
