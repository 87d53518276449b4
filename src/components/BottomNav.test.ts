/*
 * Taps the tabs of the bottom navigation and checks the page stack, races between tabs, the login
 * prompt for guests and the unread badge. The pages that load show nothing but the bar itself. The
 * app is mounted once for all tests, so each test begins with a logout, empty storage and a
 * relaunch of the home page.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import * as events from '@/platform/events'
import * as navigation from '@/platform/navigation'
import { urlsOfOpenPages } from '@/testing/app'
import { fakeServer, ok } from '@/testing/fakeServer'
import { requireLogin } from '@/utils/login/loginGuard'
import { setToken, setUserInfo } from '@/utils/login/session'
import BottomNav from './BottomNav.vue'

vi.mock('@/platform/socket')
// Only `requireLogin` is replaced, so that its calls can be checked; the rest of the module stays
// real.
vi.mock('@/utils/login/loginGuard', async (original) => ({
  ...(await original<object>()),
  requireLogin: vi.fn(),
}))

const HOME = '/pages/index/index'
const page = defineComponent({ render: () => h(BottomNav) })
const paths = ['pages/index/index', 'pages/durad/zhan_today', 'pages/messages/messages', 'pages/post/post']

/**
 * Looks in the topmost page only, since the pages below it have a bar too. The button is found by
 * the `alt` text of its icon.
 */
const tap = (name: string) =>
  navigation.pages().at(-1)!.el.querySelector<HTMLElement>(`button:has([alt="${name}"])`)!.click()
/**
 * A missing badge reads as '', which is what a total of 0 has to give.
 */
const badge = () => navigation.pages().at(-1)!.el.querySelector('.count-badge')?.textContent ?? ''

beforeAll(() => {
  const routes = paths.map((path, index) => ({
    path,
    title: '',
    isEntry: !index,
    load: async () => ({ default: page }),
  }))
  // This page never finishes loading, so a tap on its tab leaves a navigation pending for good.
  routes.push({ path: 'pages/mine/mine', title: '', isEntry: false, load: () => new Promise(() => {}) })
  navigation
    .startApp({ render: () => h(navigation.PageStack) }, routes)
    .mount(document.body.appendChild(document.createElement('div')))
})

beforeEach(async () => {
  events.emit('bz:logout')
  localStorage.clear()
  vi.clearAllMocks()
  fakeServer(() => ok({ total: 0 }))
  await navigation.relaunch(HOME)
})

function logIn(): void {
  setToken('token')
  setUserInfo({ userId: 1 })
}

test('a tab replaces the page stack, the publish page opens above it, and the home tab goes back', async () => {
  logIn()
  tap('展会')
  await vi.waitFor(() => expect(urlsOfOpenPages()).toEqual(['/pages/durad/zhan_today']))
  await navigation.relaunch(HOME)
  tap('发布')
  await vi.waitFor(() => expect(urlsOfOpenPages()).toEqual([HOME, '/pages/post/post']))
  // Keeps the handle of the page, as the URL alone couldn't show whether the home page was kept or
  // opened anew.
  const home = navigation.pages()[0]
  tap('首页')
  await vi.waitFor(() => expect(urlsOfOpenPages()).toEqual([HOME]))
  expect(navigation.pages()[0]).toBe(home)
})

test('race condition: the tab that was tapped last opens, also when another one never loads', async () => {
  logIn()
  tap('我的')
  tap('展会')
  await vi.waitFor(() => expect(urlsOfOpenPages()).toEqual(['/pages/durad/zhan_today']))
  // This time the second tap is on the tab that is already open. It still has to supersede the
  // pending one, and the push after it must not wait for the page that never loads.
  tap('我的')
  tap('展会')
  await navigation.push(HOME)
  expect(urlsOfOpenPages()).toEqual(['/pages/durad/zhan_today', HOME])
})

test('a guest is asked to log in for the personal tabs', () => {
  tap('消息')
  tap('我的')
  tap('发布')
  expect(vi.mocked(requireLogin).mock.calls).toEqual([
    ['/pages/messages/messages'],
    ['/pages/mine/mine'],
    ['/pages/post/post'],
  ])
  // The mocked prompt does nothing, so the stack shows that the taps themselves opened no page.
  expect(urlsOfOpenPages()).toEqual([HOME])
})

test.each([
  { total: 0, text: '' },
  { total: 99, text: '99' },
  { total: 100, text: '99+' },
])('$total unread show as "$text", also at once on the next page', async ({ total, text }) => {
  logIn()
  // Other requests get 0, so the text can only come from this endpoint's total.
  fakeServer(({ path }) => ok({ total: path === '/open/message/unread' ? total : 0 }))
  await navigation.relaunch(HOME)
  await vi.waitFor(() => expect(badge()).toBe(text))

  // From here on no request is answered, so the badge of the next page has to come from the count
  // that is already known.
  fakeServer(() => new Promise(() => {}))
  await navigation.relaunch('/pages/durad/zhan_today')
  await nextTick()
  expect(badge()).toBe(text)
})
