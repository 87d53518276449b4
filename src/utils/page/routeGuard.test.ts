/*
 * Drives the real navigation through the installed guard and checks which pages open and which
 * logins are prompted. The guard remembers the last path across tests, so each test starts with a
 * later clock and a relaunched home page.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import * as navigation from '@/platform/navigation'
import { urlsOfOpenPages, startEmptyApp } from '@/testing/app'
import { auth } from '@/utils/auth'
import { liveLoginModals } from '@/utils/login/loginGuard'
import { privacy } from '@/utils/privacy'
import { HOUR_MS } from '#shared/durations'
import { routeGuard } from './routeGuard'

const prompted = vi.fn()
// Receives the login prompts as the modal of the current page, so that the tests can count them.
liveLoginModals.push({ show: prompted, reset() {}, isCurrentPage: () => true })

beforeAll(async () => {
  await startEmptyApp(['pages/index/index', 'pages/info/info', 'pages/messages/messages'])
  privacy.markAgreed()
  routeGuard.initRouteGuard()
})

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  // Takes the clock past the 500 ms window, or the guard could refuse the relaunch as a repeat of
  // an earlier one.
  advanceClock(1000)
  await navigation.relaunch('/pages/index/index')
  prompted.mockClear()
})

function advanceClock(ms: number): void {
  vi.setSystemTime(Date.now() + ms)
}

// The refused tap at 400 ms doesn't renew the window: at 500 ms the third tap is no longer under
// the limit, counted from the first.
test('two taps within 500 ms open one page, whatever its query', async () => {
  expect(await navigation.push('/pages/info/info?id=1')).toBe(true)
  advanceClock(400)
  expect(await navigation.push('/pages/info/info?id=2')).toBe(false)
  advanceClock(100)
  expect(await navigation.push('/pages/info/info?id=3')).toBe(true)
  expect(urlsOfOpenPages()).toEqual(['/pages/index/index', '/pages/info/info?id=1', '/pages/info/info?id=3'])
})

// A plain difference would be about minus one hour, which is below 500 ms, and would block this
// path until the clock caught up.
test('a tap works even if the clock has been set back', async () => {
  await navigation.push('/pages/info/info?id=1')
  advanceClock(-HOUR_MS)
  expect(await navigation.push('/pages/info/info?id=2')).toBe(true)
})

// The guard records the path before the page opens. If the failure didn't clear it, the relaunch
// would resolve to false as a double tap instead of rejecting.
test('after a failure, the same page can be opened in another way at once', async () => {
  const unknown = '/pages/none/none' as navigation.PageUrl
  await expect(navigation.push(unknown)).rejects.toThrow('page not found')
  await expect(navigation.relaunch(unknown)).rejects.toThrow('page not found')
})

test('a personal page shows one login prompt instead of opening', async () => {
  expect(await navigation.push('/pages/messages/messages?tab=1')).toBe(false)
  advanceClock(200)
  expect(await navigation.push('/pages/messages/messages')).toBe(false)
  // The second tap ends at the double-tap check, before a login is requested, so only the first
  // address is prompted.
  expect(prompted.mock.calls).toEqual([['/pages/messages/messages?tab=1']])

  auth.beginSession('token-1', { userId: 1 })
  advanceClock(500)
  expect(await navigation.push('/pages/messages/messages')).toBe(true)
  await navigation.push('/pages/info/info')
  auth.clearLocalAuth()
  // Going back isn't intercepted, so a personal page that is already open can be returned to after
  // logging out.
  await navigation.back()
  expect(urlsOfOpenPages().at(-1)).toBe('/pages/messages/messages')
})
