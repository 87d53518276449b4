/*
 * Tests the stored consent mode, the callbacks waiting for consent, the prompts and the page to
 * open afterwards. Storage is cleared before each test, but the module's variables live on, so
 * tests must leave no overlay, callback or target behind.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import * as navigation from '@/platform/navigation'
import * as storage from '@/platform/storage'
import { urlsOfOpenPages, startEmptyApp } from '@/testing/app'
import { shownQuestion } from '@/testing/shown'
import { HOUR_MS } from '#shared/durations'
import { privacy } from './privacy'

beforeAll(() => startEmptyApp(['pages/index/index', 'pages/privacy/consent']))

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  // Only `Date` is faked, so the clock stands still within a test while real timers still run.
  vi.setSystemTime(Date.now() + HOUR_MS) // past the throttle interval
  await navigation.relaunch('/pages/index/index')
  localStorage.clear()
})

// A valid mode wins over the version, as the third case shows. An unknown mode such as `yes` is
// ignored, and without a version that leaves `none`.
test.each([
  { stored: {}, mode: 'none' },
  { stored: { privacy_agreed_v: 1 }, mode: 'agreed' },
  { stored: { privacy_agreed_v: 1, privacy_mode_v: 'browse' }, mode: 'browse' },
  { stored: { privacy_mode_v: 'yes' }, mode: 'none' },
])('$stored means "$mode"', ({ stored, mode }) => {
  Object.entries(stored).forEach(([key, value]) => storage.set(key, value))
  expect(privacy.getMode()).toBe(mode)
})

test('when one record cannot be removed, the others still are', () => {
  privacy.markAgreed()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Only the first removal fails, which is that of the mode; the version and the time must still
  // go.
  vi.spyOn(storage, 'remove').mockImplementationOnce(() => {
    throw new Error('blocked')
  })
  privacy.clearAgreed()
  expect(storage.keys()).toEqual(['privacy_mode_v'])
})

// Paths are compared without leading slash and query, so both spellings must work.
test('recognizes pages without a consent check, and login pages', () => {
  expect(privacy.isPrivacyFreePage('/pages/login/fuwu?from=1')).toBe(true)
  expect(privacy.isPrivacyFreePage('pages/login/login')).toBe(false)
  expect(privacy.isLoginEntryPage('/pages/login/logincode')).toBe(true)
  expect(privacy.isLoginEntryPage('pages/login/yinsi')).toBe(false)
})

test('callbacks that wait for consent run once and in order, even if one fails', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const ran: number[] = []
  privacy.whenAgreed(() => ran.push(1))
  privacy.whenAgreed(() => {
    throw new Error()
  })
  privacy.whenAgreed(() => ran.push(2))
  expect(ran).toEqual([])

  privacy.markAgreed()
  // Finds an empty queue, so nothing runs twice. The callback added after it runs at once, because
  // consent is already stored.
  privacy.markAgreed()
  privacy.whenAgreed(() => ran.push(3))
  expect(ran).toEqual([1, 2, 3])
})

test('several prompts at once are shown as one, which opens the consent page once', async () => {
  privacy.promptAgree('第一次')
  // Comes 0 ms after the first prompt, so it is dropped, not queued.
  privacy.promptAgree('第二次')
  expect(await shownQuestion()).toContain('第一次')

  document.querySelector<HTMLButtonElement>('[role="alertdialog"] [type="submit"]')!.click()
  await vi.waitFor(() => expect(urlsOfOpenPages()).toEqual(['/pages/index/index', '/pages/privacy/consent']))
  // The consent page is already on top, so this must not open a second one.
  await privacy.goConsent()
  expect(urlsOfOpenPages()).toHaveLength(2)
})

test('the newest overlay of the current page shows the prompt', () => {
  const shown: string[] = []
  const overlay = (name: string, isCurrent: boolean) => ({
    showPrivacy: (text: string) => shown.push(`${name}: ${text}`),
    isCurrentPage: () => isCurrent,
  })
  // The covered overlay is the newest but isn't on the current page, so the search from the end
  // goes on to `second`.
  const overlays = [overlay('first', true), overlay('second', true), overlay('covered', false)]
  overlays.forEach(privacy.registerPromptModal)
  privacy.promptAgree('请同意')
  // Otherwise later prompts would go to these overlays.
  overlays.forEach(privacy.unregisterPromptModal)
  expect(shown).toEqual(['second: 请同意'])
})

// The first target loses its `#` and its doubled slash. The consent page itself is no target, or
// consent would lead back to it.
test.each([
  { target: '#//pages/index/search?q=a', opens: '/pages/index/search?q=a' },
  { target: '#/pages/privacy/consent?a=1', opens: '' },
  { target: '', opens: '' },
])('after consent "$target" opens "$opens"', ({ target, opens }) => {
  privacy.setPendingTarget(target)
  expect(privacy.consumePendingTarget()).toBe(opens)
  // Reading the target also clears it.
  expect(privacy.consumePendingTarget()).toBe('')
})
