/*
 * Checks the overlay that asks guests to log in. The tests call `requireLogin` and `ensureLogin`
 * as pages do; these reach the mounted overlay through state that the guard's module shares
 * between tests. Consent to the privacy terms comes before login, so `beforeEach` grants it and
 * single tests take it back.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { auth } from '@/utils/auth'
import { ensureLogin, liveLoginModals, requireLogin, resetLoginModals } from '@/utils/login/loginGuard'
import { privacy } from '@/utils/privacy'
import { HOUR_MS } from '#shared/durations'
import GlobalLoginModal from './GlobalLoginModal.vue'

/**
 * Keeps the tests from navigating, and records the page to which the login should return.
 */
const redirectToLogin = vi.spyOn(auth, 'redirectToLogin').mockResolvedValue()

function open() {
  const overlay = mount(GlobalLoginModal)
  // The button that starts with '去' belongs to a form and acts on its submit event, the other ones
  // on a click.
  const press = (name: string) =>
    overlay
      .findAll('button')
      .find((button) => button.text() === name)!
      .trigger(name.startsWith('去') ? 'submit' : 'click')
  return { text: () => overlay.text(), press, settle: () => overlay.vm.$nextTick() }
}

let now = Date.now()

beforeEach(() => {
  // Each test starts an hour after the previous one, so that the pause after a close there can't
  // suppress the overlay here.
  vi.useFakeTimers({ toFake: ['Date'], now: (now += HOUR_MS) })
  localStorage.clear()
  privacy.markAgreed()
})

test('opens the login page, which returns to the last requested page', async () => {
  const { text, press, settle } = open()
  // Opens the overlay for the first URL. The next call replaces that URL, and the last one, which
  // has none, must not erase it.
  expect(ensureLogin('/pages/mine/mine')).toBe(false)
  requireLogin('/pages/post/post')
  requireLogin()
  await settle()
  expect(text()).toContain('您还没有登录，请先登录')

  await press('去登录')
  expect(text()).toBe('')
  expect(redirectToLogin.mock.calls).toEqual([['/pages/post/post']])
})

test('does not reopen within 800 ms of being closed by the user, but does after a page change', async () => {
  const { text, press, settle } = open()
  requireLogin()
  // The reset closes the overlay as a page change does. That is no refusal by the user, so the
  // next request opens it at once.
  resetLoginModals()
  requireLogin()
  await settle()
  expect(text()).not.toBe('')

  await press('取消')
  // The faked `Date` stands still, so the overlay was closed exactly at `now`: 799 ms later is too
  // early, 800 ms is enough.
  vi.setSystemTime(now + 799)
  requireLogin()
  await settle()
  expect(text()).toBe('')

  vi.setSystemTime(now + 800)
  requireLogin()
  await settle()
  expect(text()).not.toBe('')
})

test.each([
  { consent: 'undecided', decide: () => privacy.clearAgreed(), asks: '请先阅读并同意' },
  { consent: 'for browsing only', decide: () => privacy.setBrowseMode(), asks: '该功能需要同意' },
])('with consent $consent it asks for consent first', async ({ decide, asks }) => {
  decide()
  const { text, press, settle } = open()
  requireLogin()
  await settle()
  expect(text()).toContain(`温馨提示${asks}`)
  await press('继续浏览')
  expect(text()).toBe('')
})

test('an overlay that is unmounted while open does not block the next one', async () => {
  const first = mount(GlobalLoginModal)
  requireLogin()
  // The overlay has to take itself off the list here, or the guard would go on counting it as
  // open.
  first.unmount()
  const { text, settle } = open()
  expect(liveLoginModals).toHaveLength(1)
  requireLogin()
  await settle()
  expect(text()).not.toBe('')
})
