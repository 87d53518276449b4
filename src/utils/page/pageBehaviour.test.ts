/*
 * Installs `pageBehaviour` in every page of a small app and checks what happens when a page opens:
 * the redirect to the consent page, the login prompt, the offline toast and the room for the
 * status bar. Consent, the list of login prompts and the network state are shared by the tests, so
 * the setup order matters.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import * as device from '@/platform/device'
import * as events from '@/platform/events'
import * as navigation from '@/platform/navigation'
import { urlsOfOpenPages, startEmptyApp } from '@/testing/app'
import { shownToast } from '@/testing/shown'
import { liveLoginModals } from '@/utils/login/loginGuard'
import { networkState } from '@/utils/offline/networkState'
import { pageBehaviour } from './pageBehaviour'
import { privacy } from '@/utils/privacy'

const HOME = '/pages/index/index'
const CONSENT = '/pages/privacy/consent'

const overlay = { show: vi.fn(), reset: vi.fn(), isCurrentPage: () => true }
// Registered as a live login prompt, so the page behaviour calls these mocks and no real prompt is
// needed.
liveLoginModals.push(overlay)

beforeAll(() =>
  startEmptyApp(
    [
      'pages/privacy/consent',
      'pages/index/index',
      'pages/login/login',
      'pages/login/fuwu',
      'pages/mine/edit',
    ],
    pageBehaviour,
  ),
)

beforeEach(async () => {
  localStorage.clear()
  await navigation.relaunch(CONSENT)
  // Cleared last, so that calls caused by the relaunch don't count in the test.
  vi.clearAllMocks()
})

// Browsing without full consent opens the home page, but the login page still leads to the consent
// page.
test.each([
  { mode: 'none', url: HOME, opens: CONSENT },
  { mode: 'none', url: '/pages/login/login', opens: CONSENT },
  { mode: 'none', url: '/pages/login/fuwu?a=1', opens: '/pages/login/fuwu?a=1' },
  { mode: 'browse', url: HOME, opens: HOME },
  { mode: 'browse', url: '/pages/login/login', opens: CONSENT },
  { mode: 'agreed', url: '/pages/login/login', opens: '/pages/login/login' },
])('with consent "$mode", $url leads to $opens', async ({ mode, url, opens }) => {
  if (mode === 'browse') privacy.setBrowseMode()
  if (mode === 'agreed') privacy.markAgreed()
  await navigation.push(navigation.toPageUrl(url)!)
  await vi.waitFor(() => expect(urlsOfOpenPages().at(-1)).toBe(opens))
})

test('a personal page stays open below a login prompt, after older prompts were closed', async () => {
  // Without this, the consent page could take the place of the personal page.
  privacy.markAgreed()
  const shown = vi.fn()
  const stop = events.on('bz:page-show', shown)
  await navigation.push('/pages/mine/edit?field=name')
  stop()

  expect(shown).toHaveBeenCalledTimes(1)
  expect(overlay.show.mock.calls).toEqual([['/pages/mine/edit?field=name']])
  // Call order numbers run across all mocks, so they show that the reset came before the new
  // prompt.
  expect(overlay.reset.mock.invocationCallOrder[0]).toBeLessThan(overlay.show.mock.invocationCallOrder[0])
  expect(urlsOfOpenPages().at(-1)).toBe('/pages/mine/edit?field=name')
})

test('a page that opens offline shows a toast after a delay, unless it is suppressed', async () => {
  // Must precede the push, which starts the delay that is advanced by hand below.
  vi.useFakeTimers()
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  networkState.initNet()
  await networkState.probeNetwork()

  // The suppressed case comes first, so no earlier toast can be on screen when none is expected.
  // In the second pass suppression is still on during the push and lifted before the delay ends,
  // and the toast appears: the setting counts when the time is up.
  for (const suppressed of [true, false]) {
    await navigation.push('/pages/login/fuwu')
    networkState.setOfflineToastSuppressed(suppressed)
    vi.advanceTimersByTime(120)
    expect(await shownToast()).toBe(suppressed ? '' : networkState.OFFLINE_TOAST_TEXT)
  }
})

test('pages leave room for the status bar, and none where there is no status bar', async () => {
  // Opens a new page for each reading, so the height is taken after the variable has changed.
  const topInset = async () => {
    await navigation.push('/pages/login/fuwu')
    return navigation.pages().at(-1)!.vm.statusBarHeight
  }
  expect(await topInset()).toBe(0)
  device.setStyleVariable('--safe-top', '47px')
  expect(await topInset()).toBe(47)
  device.setStyleVariable('--safe-top', '0px')
})
