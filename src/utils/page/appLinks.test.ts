/*
 * Checks how the text of a link becomes a page of the app. The first table tests `resolveAppUrl`
 * alone, which only maps text to a route. The later tests tap links through `followLink`, which
 * also looks the route up among the pages registered here, and watch the spied `push` and
 * `openUrl` to see where the tap leads.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as navigation from '@/platform/navigation'
import * as otherApps from '@/platform/otherApps'
import { dialogButton, shownQuestion } from '@/testing/shown'
import { followLink, resolveAppUrl } from './appLinks'

const page = (path: string, opensByLink = true): navigation.RouteRecord => ({
  path,
  title: '',
  opensByLink,
  load: async () => ({ default: {} }),
})
// `followLink` drops routes without a registered page, so the tap tests need these.
// `resolveAppUrl` never looks here, so its table may name other pages.
navigation.startApp({}, [
  { ...page('pages/index/index'), isEntry: true },
  page('pages/info/zhan'),
  page('pages/login/qrconfirm', false),
])

const push = vi.spyOn(navigation, 'push').mockResolvedValue(true)
const openUrl = vi.spyOn(otherApps, 'openUrl').mockResolvedValue()

beforeEach(() => {
  push.mockClear()
  openUrl.mockClear()
})

// For the user page only a parameter named exactly `id` becomes `userId`: "?id=7&from=x" changes,
// "?uid=7" doesn't. "/constructor" stays empty because the lookup ignores inherited properties.
test.each([
  ['https://baizhou.example/info/txt/?id=12', '/pages/info/info?id=12'],
  ['https://baizhou.example/info/txt?id=12', '/pages/info/wenda?id=12'],
  ['https://baizhou.example/info/txt/12', ''],
  [' /info/wenda/?id=12 ', '/pages/info/wenda?id=12'],
  ['/user/info?id=7&from=x', '/pages/user/user?userId=7&from=x'],
  ['/user/info?uid=7', '/pages/user/user?uid=7'],
  ['https://baizhou.example/any/#/pages/durad/activeinfo?id=3', '/pages/durad/activeinfo?id=3'],
  ['/pages/info/zhan?id=1', '/pages/info/zhan?id=1'],
  ['看看 https://baizhou.example/video/info?id=1', ''],
  ['/constructor', ''],
  ['https://', ''],
  ['', ''],
])('"%s" resolves to "%s"', (link, route) => {
  expect(resolveAppUrl(link)).toBe(route)
})

test.each([
  '/pages/login/qrconfirm?token=x',
  'https://baizhou.example/#/pages/login/qrconfirm?token=x',
  '/pages/no/such',
  'javascript:alert(1)',
  '你好',
])('a tap on "%s" does nothing', async (text) => {
  await followLink(text)
  expect([push.mock.calls, openUrl.mock.calls, await shownQuestion()]).toEqual([[], [], ''])
})

test('a page of the app opens at once, a foreign one after a confirmation', async () => {
  await followLink('/info/show/?id=3')
  expect(push).toHaveBeenCalledWith('/pages/info/zhan?id=3')

  // Not awaited, because the promise settles only after the question is answered below.
  void followLink('https://other.example/a')
  expect(await shownQuestion()).toContain('other.example')
  expect(openUrl).not.toHaveBeenCalled()
  dialogButton('继续打开')!.click()
  await vi.waitFor(() => expect(openUrl).toHaveBeenCalledWith('https://other.example/a'))
})
