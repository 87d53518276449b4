/*
 * Runs update checks from the server's answer to the dialog, page or message that the user gets.
 * The pure helpers for versions, release notes and addresses are tested with tables, the rest in a
 * started app with a fake server. Flags and open pages of the updater outlive a test, so a test
 * that opens an offer also closes it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as navigation from '@/platform/navigation'
import * as runtime from '@/platform/runtime'
import * as storage from '@/platform/storage'
import { urlsOfOpenPages, startEmptyApp } from '@/testing/app'
import { fakeServer, type FakeReply, ok } from '@/testing/fakeServer'
import { dialogButton, shownQuestion } from '@/testing/shown'
import { checkUpdate, isNewer, splitUpdateLog, type UpdateInfo } from '.'
import { downloadUpdatePackage, encodeAddress, installUpdatePackage } from './installPackage'

const OFFER: UpdateInfo = { versionCode: 9001, versionName: '9.0.1', downloadUrl: 'https://host/9001.wgt' }

const FORCED_PAGE = '/pages/update/force-update'

await startEmptyApp(['pages/index/index', 'pages/info/info', FORCED_PAGE.slice(1)])

beforeEach(() => {
  // Forgets the time of the last check and the skipped version, either of which could suppress the
  // next test's offer.
  storage.clear()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

// A native package is compared with the installed package: 1245 > 1240. An update package is
// compared with the running 1250, and so is a native one if the installed code is 0. The text
// "1251" is converted to a number, while "x" becomes NaN, which is greater than nothing.
test.each([
  { offered: 'apk', code: 1245, installed: 1240, newer: true },
  { offered: 'wgt', code: 1245, installed: 1240, newer: false },
  { offered: 'apk', code: 1245, installed: 0, newer: false },
  { offered: 'wgt', code: '1251', installed: 0, newer: true },
  { offered: 'wgt', code: 'x', installed: 0, newer: false },
])(
  'an offer "$offered" $code is newer than 1250 in package $installed: $newer',
  ({ offered, code, installed, newer }) => {
    const info = { ...OFFER, updateType: offered, versionCode: code }
    expect(isNewer(info, { versionCode: 1250, pkgVersionCode: installed })).toBe(newer)
  },
)

test('release notes are split at line breaks, also escaped ones, and at semicolons', () => {
  // In this literal "\\n" is one backslash and an n, "\\\\n" two backslashes and an n; both count
  // as one line break. The empty items between semicolons are dropped.
  expect(splitUpdateLog(' a;b；c\\nd\\\\ne\r\nf;;\\r')).toEqual(['a', 'b', 'c', 'd', 'e', 'f'])
  expect(splitUpdateLog(null)).toEqual([])
})

test.each([
  { url: ' https://host/新 版.wgt?a=b#c ', sent: 'https://host/%E6%96%B0%20%E7%89%88.wgt?a=b#c' },
  { url: 'https://host/a%2Fb?sign=x%3D', sent: 'https://host/a%2Fb?sign=x%3D' },
  { url: 'https://host/100%', sent: 'https://host/100%25' },
  { url: 'https://host/\ud800', sent: 'https://host/\ud800' },
])('the package is downloaded from $sent', ({ url, sent }) => {
  expect(encodeAddress(url)).toBe(sent)
})

test('a skipped version is offered again when the user checks for updates, or when it becomes mandatory', async () => {
  let offer: UpdateInfo = OFFER
  fakeServer(() => ok(offer))

  // The second call finds `isChecking` already set and returns, so one dialog appears although
  // both calls would offer the version.
  await Promise.all([checkUpdate(), checkUpdate({ force: true })])
  expect(await shownQuestion()).toContain('发现新版本 9.0.1')
  expect(document.querySelectorAll('[role="alertdialog"]')).toHaveLength(1)
  dialogButton('稍后再说')!.click()
  await vi.waitFor(async () => expect(storage.get('updater_skipped_version')).toBe(9001))

  await vi.waitFor(async () => expect(await shownQuestion()).toBe(''))
  // `ignoreInterval` is needed to reach the comparison with the skipped version: the first check
  // has just saved its time.
  await checkUpdate({ ignoreInterval: true })
  expect(await shownQuestion()).toBe('')
  await checkUpdate({ force: true })
  expect(await shownQuestion()).toContain('发现新版本 9.0.1')
  dialogButton('稍后再说')!.click()
  await vi.waitFor(async () => expect(await shownQuestion()).toBe(''))

  offer = { ...OFFER, forceUpdate: true }
  // 9001 is still stored as skipped, but a forced update is handled before that comparison.
  await checkUpdate({ ignoreInterval: true })
  // Finds the forced page open and returns before the push, so the page isn't stacked twice.
  await checkUpdate({ ignoreInterval: true })
  expect(urlsOfOpenPages()).toEqual(['/pages/index/index', FORCED_PAGE])
  expect(storage.get('force_update_info')).toEqual(offer)
  // Takes the forced page away again, since the guard refuses other pages as long as it is open.
  await navigation.back()
})

test.each<{ rule: string; reply: FakeReply | 'no reply'; heard: string }>([
  { rule: 'no offer', reply: ok(), heard: 'no update' },
  { rule: 'no reply', reply: 'no reply', heard: 'error' },
  { rule: 'a broken server', reply: { status: 502, body: '<html>' }, heard: 'error' },
])('$rule is reported as "$heard", and the next check waits half an hour', async ({ reply, heard }) => {
  const seen = fakeServer(() => reply)
  const told: string[] = []
  const check = () =>
    checkUpdate({ onNoUpdate: () => told.push('no update'), onError: () => told.push('error') })
  await check()
  // Stopped by the interval. The time is saved when the request settles, whether it succeeded or
  // not, so a broken server isn't asked again at once.
  await check()
  expect(told).toEqual([heard])
  expect(seen).toHaveLength(1)
})

test('a lost connection and a rejected package show a helpful message', async () => {
  fakeServer(() => 'no reply')
  await expect(downloadUpdatePackage(OFFER.downloadUrl)).rejects.toThrow('网络连接失败，请检查网络后重试')
  // An empty address fails before any request, and its reason is added in brackets to the general
  // message.
  await expect(downloadUpdatePackage('')).rejects.toThrow('（download:fail no address）')

  // The numeric code selects the known text, and the error's own message follows it.
  const refusal = Object.assign(new Error('not newer'), { code: -1205 })
  vi.spyOn(runtime, 'installPackage').mockRejectedValueOnce(refusal)
  // No package exists at this path, so its version can't be read and the last part says so.
  await expect(installUpdatePackage('_doc/none.wgt')).rejects.toThrow(
    /^更新包版本号未高于当前版本（错误码 -1205）：not newer\n当前应用 .+ · 更新包 读取失败$/,
  )
})
