/*
 * Drives one forced update through the navigation guard: first while the page is still loading,
 * then with the page open, and last after the bypass.
 */
import { expect, test, vi } from 'vitest'
import * as navigation from '@/platform/navigation'
import { urlsOfOpenPages, startEmptyApp } from '@/testing/app'
import { fakeServer, deferredReply, ok } from '@/testing/fakeServer'
import { bypassForcedUpdate, checkUpdate } from '.'

const FORCED_PAGE = '/pages/update/force-update'

await startEmptyApp(['pages/index/index', 'pages/info/info', FORCED_PAGE.slice(1)])

// In a file of its own, because a skipped update stays skipped until the app restarts.
test('no page opens above the forced-update page, also while that one loads', async () => {
  fakeServer(() => ok({ versionCode: 9001, downloadUrl: 'https://host/9001.wgt', forceUpdate: true }))
  const page = navigation.findRoute(FORCED_PAGE)!
  const code = deferredReply<Awaited<ReturnType<typeof page.load>>>()
  // Keeps the push unfinished until `code.give`, so the tap arrives while `isOpeningForcedPage` is
  // true.
  const load = vi.spyOn(page, 'load').mockReturnValue(code.reply)

  const checked = checkUpdate({ force: true })
  await vi.waitFor(() => expect(load).toHaveBeenCalled())
  const tapped = navigation.push('/pages/info/info')
  code.give({ default: { render: () => null } })
  await Promise.all([checked, tapped])
  // Loading is over, so this relaunch is refused because the forced page is found among the open
  // pages.
  await navigation.relaunch('/pages/info/info')
  expect(urlsOfOpenPages()).toEqual(['/pages/index/index', FORCED_PAGE])

  bypassForcedUpdate()
  await navigation.relaunch('/pages/info/info')
  expect(urlsOfOpenPages()).toEqual(['/pages/info/info'])
})
