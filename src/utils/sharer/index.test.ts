/*
 * Checks sharing to other apps by its visible results: what is passed to the app, what is copied
 * and which toast the user sees. The mocked platform succeeds by default, and single tests make it
 * fail to reach the fallback, where `shareTo` copies the link instead of rejecting.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as device from '@/platform/device'
import { PlatformError } from '@/platform/errors'
import * as otherApps from '@/platform/otherApps'
import { shownToast } from '@/testing/shown'
import { clientConfig } from '../clientConfig'
import { copyShareLink, isShareAppInstalled, normalizeShareInfo, shareTo } from '.'

vi.mock('@/platform/otherApps')
// With `spy`, the functions keep their real code until a test replaces it, while the plain mock
// above returns undefined from each function.
vi.mock('@/platform/device', { spy: true })

const copy = vi.mocked(device.copyText)
const THUMB = '/static/img/share-thumb.jpg'

// Restores the successful case before each test, because tests below replace these results with
// failures.
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.mocked(otherApps.isInstalled).mockReturnValue(true)
  vi.mocked(otherApps.share).mockResolvedValue()
  copy.mockResolvedValue()
})

// `toMatchObject` compares just the listed fields, so a row names only those it is about.
test.each([
  [{}, { title: '分享自柏舟集', summary: '分享自柏舟集', imageUrl: THUMB, href: '' }],
  ['开展了', { title: '开展了', summary: '开展了' }],
  [{ summary: '在上海' }, { title: '在上海', summary: '在上海' }],
  [
    { imgUrl: '/a.jpg', link: 'http://b' },
    { imageUrl: `${clientConfig.static.domain}a.jpg`, href: 'http://b' },
  ],
  [{ imageUrl: '//host/a.jpg' }, { imageUrl: 'https://host/a.jpg' }],
])('%j is normalized to %j', (info, complete) => {
  expect(normalizeShareInfo(info)).toMatchObject(complete)
})

// qzone is no target of its own for the platform: it is passed on as qq.
test.each([
  { target: 'wx_friend', passedTo: 'wx_friend' },
  { target: 'wx_moment', passedTo: 'wx_moment' },
  { target: 'qq', passedTo: 'qq' },
  { target: 'qzone', passedTo: 'qq' },
])('a successful share to $target shows no toast', async ({ target, passedTo }) => {
  await shareTo(target, '开展了')
  expect(otherApps.share).toHaveBeenCalledExactlyOnceWith(
    passedTo,
    expect.objectContaining({ title: '开展了', imageUrl: THUMB }),
  )
  expect(await shownToast()).toBe('')
})

// With a link, the toast names the target. Without one, wx_moment is called by its app's name, 微信,
// while qzone keeps its own.
test.each([
  { target: 'wx_friend', withLink: '微信分享失败，链接已复制', without: '微信分享失败' },
  { target: 'wx_moment', withLink: '朋友圈分享失败，链接已复制', without: '微信分享失败' },
  { target: 'qq', withLink: 'QQ分享失败，链接已复制', without: 'QQ分享失败' },
  { target: 'qzone', withLink: 'QQ空间分享失败，链接已复制', without: 'QQ空间分享失败' },
])('a failed share to $target copies the link instead', async ({ target, withLink, without }) => {
  vi.mocked(otherApps.share).mockRejectedValue(new PlatformError('share', 'not supported'))
  await shareTo(target, { href: 'http://b' })
  expect(copy).toHaveBeenCalledWith('http://b')
  expect(await shownToast()).toBe(withLink)

  await shareTo(target, '开展了')
  expect(await shownToast()).toBe(without)
})

test.each([
  { target: 'wx_moment', href: 'http://b', text: '未安装微信，链接已复制' },
  { target: 'qzone', href: '', text: '未安装QQ，无法分享' },
])('without the app for $target, the toast says "$text"', async ({ target, href, text }) => {
  vi.mocked(otherApps.isInstalled).mockReturnValue(false)
  await shareTo(target, { href })
  expect(otherApps.share).not.toHaveBeenCalled()
  expect(await shownToast()).toBe(text)
})

// The quiet copy still reports its own error, and `copyInstead` then adds no toast that would
// cover it.
test('a failed copy is reported', async () => {
  vi.mocked(otherApps.isInstalled).mockReturnValue(false)
  copy.mockRejectedValue(new PlatformError('copyText', 'not supported'))
  await shareTo('qq', { href: 'http://b' })
  expect(await shownToast()).toBe('复制失败')
})

test('copying a link shows a toast, unless it is quiet', async () => {
  expect(await copyShareLink('')).toBe(false)
  expect(await shownToast()).toBe('链接为空')
  expect(await copyShareLink('http://b', true)).toBe(true)
  // Still the toast of the empty link above, which shows that the quiet copy added none.
  expect(await shownToast()).toBe('链接为空')
  await copyShareLink('http://b')
  expect(await shownToast()).toBe('链接已复制')
})

// "toString" is inherited by every object, so a plain lookup in the table of targets would find
// it; only own keys count.
test('unknown targets are rejected, and an app counts as installed if the check fails', async () => {
  await shareTo('toString', '开展了')
  expect(await shownToast()).toBe('不支持的分享平台')
  vi.mocked(otherApps.isInstalled).mockImplementation(() => {
    throw new Error()
  })
  expect(isShareAppInstalled('qq')).toBe(true)
})
