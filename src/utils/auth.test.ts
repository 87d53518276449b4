/*
 * Tests the life of a session through `auth`: login, check with the server, logout, expiry, and
 * the way to the login page. A fake server answers the requests, while storage and page navigation
 * run in one app started for the whole file. Many tests compare the stored keys, because the main
 * rule is whose data survives which change of session. Module state of `auth` also carries over
 * between tests, so `beforeEach` resets the session and storage in a fixed order.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import * as navigation from '@/platform/navigation'
import * as storage from '@/platform/storage'
import { urlsOfOpenPages, startEmptyApp } from '@/testing/app'
import { fakeServer, type FakeReply, deferredReply, ok, refused } from '@/testing/fakeServer'
import { shownQuestion } from '@/testing/shown'
import { auth } from './auth'
import { listInteractionState } from './marks/listInteractionState'
import { getNolikeIds, markNolike } from './marks/nolike'
import { offlineCache } from './offline/offlineCache'
import { privacy } from './privacy'
import { http } from './request'
import { addSearchHistory, removeSearchWord } from './searchHistory'

const LIN = { userId: 1, nickname: '林小舟' }
/**
 * The id may be a number in `userId` or a string in `userid`. Both are compared as strings, here
 * '1' and '2'.
 */
const CHEN = { userid: '2', nickname: '陈' }
const DRAFT = 'post_local_draft_post_lord4_'

beforeAll(() =>
  startEmptyApp([
    'pages/index/index',
    'pages/mine/edit',
    'pages/info/info',
    'pages/login/login',
    'pages/login/logincode',
  ]),
)

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(storage, 'freeze').mockImplementation(() => {}) // a real freeze would affect all later tests
  // This also resets what is held in memory, such as a pending login check, which clearing
  // `localStorage` wouldn't reach. Consent is given last, because the clearing would remove its
  // record.
  auth.clearLocalAuth()
  localStorage.clear()
  privacy.markAgreed()
})

/** Stores several kinds of user data, and a draft of `owner`. */
function storeUserData(owner: string): void {
  markNolike(7)
  listInteractionState.setLordIdState(8, 'like', true)
  offlineCache.save('messages_sessions_v1', ['private'])
  addSearchHistory('展会')
  removeSearchWord('签证')
  storage.set('renzheng_status_cache', '{}')
  storage.set('card_yu_set', { range: 1 })
  storage.set(DRAFT + owner, { title: '草稿' })
}

/** All stored keys, except for consent and the user of an expired session. */
const storedKeys = () =>
  storage
    .keys()
    .filter((key) => !key.startsWith('privacy_') && key !== 'session_ended_of')
    .sort()

// A login needs both a token and a readable user record; each row lacks one of them.
test.each([
  { rule: 'a token alone', stored: { token: 'a' } },
  { rule: 'an unreadable user', stored: { token: 'a', user_info: '{' } },
  { rule: 'a user without a token', stored: { user_info: '{}' } },
])('$rule does not count as a login', ({ stored }) => {
  Object.entries(stored).forEach(([key, value]) => storage.set(key, value))
  expect(auth.isLoggedIn()).toBe(false)
})

test('a logout is sent once, with the token, and leaves only the search history', async () => {
  auth.beginSession('token-1', LIN)
  storeUserData('1')
  const seen = fakeServer(() => ok())
  auth.logout()
  // By now the token is gone, but the first request is still in progress. `endSession` takes an
  // empty token during a pending logout as already sent.
  auth.logout()

  expect(storedKeys()).toEqual(['bzj_search_history'])
  expect([getNolikeIds().size, listInteractionState.getLordIdSet('like').size]).toEqual([0, 0])
  await vi.waitFor(() => expect(seen).toHaveLength(1))
  // The header proves the order in `endSession`: the request is made before the token is removed.
  expect(seen[0]).toMatchObject({ path: '/open/auth/logout', headers: { Authorization: 'token-1' } })
})

test('a logout is sent even while that of another account is pending', () => {
  // These replies never arrive, so token-1 is still marked as logging out when token-2 follows.
  // Only an equal or empty token is skipped, and this one is neither.
  const seen = fakeServer(() => new Promise(() => {}))
  for (const token of ['token-1', 'token-2']) {
    auth.beginSession(token, LIN)
    auth.logout()
  }
  expect(seen.map(({ headers }) => headers.Authorization)).toEqual(['token-1', 'token-2'])
})

test('when the server ends a session, the drafts stay for their owner, but no other user data', async () => {
  auth.beginSession('token-1', LIN)
  storeUserData('1')
  fakeServer(() => refused(401, '登录已过期'))
  // The 401 makes `http` end the session as expired, which spares the drafts of the owner.
  await http.get('/any').catch(() => {})
  expect(storedKeys()).toEqual(['bzj_search_history', DRAFT + '1'])

  // The expired session left no current user, so this login clears user data too, except what
  // belongs to user 1. The login of user 2 below then removes that draft.
  auth.beginSession('token-2', LIN)
  expect(storedKeys()).toContain(DRAFT + '1')
  auth.beginSession('token-3', CHEN)
  expect(storedKeys()).toEqual(['bzj_search_history', 'token', 'user_info'])
})

test('a login removes the data of the previous user, even without a logout', () => {
  auth.beginSession('token-1', LIN)
  storeUserData('1')
  auth.beginSession('token-1b', { ...LIN, nickname: '舟' })
  // The id equals that of the current user, so `beginSession` replaces the token and record
  // without clearing anything.
  expect(getNolikeIds().size).toBe(1)

  // The token stays, but without the record there is no current user to compare with. The next
  // login must still clear the data left behind.
  storage.remove('user_info') // the server has ended the session
  auth.beginSession('token-2', CHEN)
  expect(storedKeys()).toEqual(['bzj_search_history', 'token', 'user_info'])
  expect(getNolikeIds().size).toBe(0)
  expect(auth.currentUserId()).toBe('2')
})

test('if the login reply has no token, the one from its header is used', async () => {
  fakeServer(() => ({ ...ok(), headers: { Authorization: 'from header' } }))
  await http.post('/open/auth/login')
  // Without a token, `beginSession` leaves the stored one alone. As no user was signed in, it also
  // clears user data, which must not include that token.
  auth.beginSession(undefined, LIN)
  expect(auth.getToken()).toBe('from header')
})

// A data record counts as logged in, and a reply without one as logged out. For errors, code 401
// or 403 or the wording decides: '没有权限' ends the session only by its code, '登录状态已失效' only by its
// text. Any other error keeps the stored record.
test.each<{ rule: string; reply: FakeReply | 'no reply'; user: unknown }>([
  { rule: 'stores the new user record', reply: ok(CHEN), user: CHEN },
  {
    rule: 'keeps a session whose token was refreshed',
    reply: { ...ok(CHEN), headers: { Authorization: 'new' } },
    user: CHEN,
  },
  { rule: 'ends the session if the reply has no user record', reply: ok(null), user: null },
  { rule: 'ends the session on error code 401', reply: refused(401, '没有权限'), user: null },
  { rule: 'ends the session on HTTP status 401', reply: { status: 401 }, user: null },
  {
    rule: 'ends the session on a message about an invalid login',
    reply: refused(500, '登录状态已失效'),
    user: null,
  },
  { rule: 'keeps the session when offline', reply: 'no reply', user: LIN },
  { rule: 'keeps the session when the server fails', reply: { status: 500 }, user: LIN },
])('the login check $rule', async ({ reply, user }) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  auth.beginSession('token-1', LIN)
  const seen = fakeServer(() => reply)
  // Both calls get the same promise, hence the single request below. That count also rules out a
  // logout request when the check ends the session.
  expect(await Promise.all([auth.verifyLoginStatus(), auth.verifyLoginStatus()])).toEqual([user, user])
  expect(auth.getUserInfo()).toEqual(user)
  expect(seen).toHaveLength(1)
})

test.each([
  { rule: 'nobody', next: () => auth.logout(), user: null },
  { rule: 'another user', next: () => auth.beginSession('token-2', CHEN), user: CHEN },
])('a late reply to the login check leaves $rule logged in', async ({ next, user }) => {
  auth.beginSession('token-1', LIN)
  // The second round starts from the state that the first one left. For another user, the token is
  // then 'token-2' before and after `next`, so comparing tokens wouldn't reveal the change;
  // `fetchUser` has to notice that its check is no longer the pending one.
  for (const answer of [ok(LIN), refused(401, '')]) {
    const late = deferredReply<FakeReply>()
    // Only the login check waits for its reply; a logout sent by `next` is answered at once.
    fakeServer(({ path }) => (path === '/open/mine/userinfo' ? late.reply : ok()))
    const check = auth.verifyLoginStatus()
    next()
    late.give(answer)
    expect(await check).toEqual(user)
    expect(auth.getUserInfo()).toEqual(user)
  }
})

test('when the storage is full, consent and login work until the app ends', async () => {
  const setItem = () => {
    throw new DOMException('', 'QuotaExceededError')
  }
  // Writing throws and reading finds nothing, so the values expected below can only come from
  // memory.
  vi.stubGlobal('localStorage', { getItem: () => null, setItem, removeItem() {} })
  privacy.markAgreed()
  auth.beginSession('token-1', LIN)
  expect([privacy.isAgreed(), auth.isLoggedIn(), auth.currentUserId()]).toEqual([true, true, '1'])

  fakeServer(() => refused(401, '登录已过期'))
  await http.get('/any').catch(() => {})
  privacy.clearAgreed()
  // The copies in memory must go as well, or the user would stay logged in until the app ends.
  expect([privacy.isAgreed(), auth.isLoggedIn(), auth.getUserInfo()]).toEqual([false, false, null])
})

test('the token is removed even if another record cannot be', () => {
  auth.beginSession('token-1', LIN)
  // Only the first removal throws; later calls reach the real `remove`. `clearLocalAuth` logs an
  // error of `removeSession` and carries on.
  vi.spyOn(storage, 'remove').mockImplementationOnce(() => {
    throw new Error('blocked')
  })
  auth.dropLocalSession()
  expect(auth.getToken()).toBe('')
})

const LOGIN = '/pages/login/login?redirect='

// The case with an open login page has four pages: index, login, info and edit. Login is at
// position 1, so `openLogin` goes back 4 - 1 - 1 = 2 pages instead of opening another. In the rows
// with `shows`, radio buttons, search fields and blank text don't count as unsaved input, but a
// filled textarea does.
test.each<{ rule: string; open: string[]; shows?: string; then: string[] }>([
  {
    rule: 'opens above a public page',
    open: ['/pages/info/info?id=5'],
    then: ['/pages/index/index', '/pages/info/info?id=5', `${LOGIN}%2Fpages%2Finfo%2Finfo%3Fid%3D5`],
  },
  {
    rule: 'replaces a personal page',
    open: ['/pages/mine/edit'],
    then: ['/pages/index/index', `${LOGIN}%2Fpages%2Fmine%2Fedit`],
  },
  {
    rule: 'replaces a personal page where only choices and a search are filled in',
    open: ['/pages/mine/edit'],
    shows: '<input type="radio" value="1"><input enterkeyhint="search" value="茶"><textarea> </textarea>',
    then: ['/pages/index/index', `${LOGIN}%2Fpages%2Fmine%2Fedit`],
  },
  {
    rule: 'opens above a personal page with typed text',
    open: ['/pages/mine/edit'],
    shows: '<textarea>写了很久的话</textarea>',
    then: ['/pages/index/index', '/pages/mine/edit', `${LOGIN}%2Fpages%2Fmine%2Fedit`],
  },
  {
    rule: 'is reused when it is open already',
    open: ['/pages/login/login', '/pages/info/info', '/pages/mine/edit'],
    then: ['/pages/index/index', '/pages/login/login'],
  },
  {
    rule: 'does not open above another login page',
    open: ['/pages/login/logincode'],
    then: ['/pages/index/index', '/pages/login/logincode'],
  },
])('the login page $rule', async ({ open, shows = '', then }) => {
  // Pages opened by the test before would otherwise remain below and change the expected list.
  await navigation.relaunch('/pages/index/index')
  for (const url of open) await navigation.push(navigation.toPageUrl(url)!)
  navigation.pages().at(-1)!.el.insertAdjacentHTML('beforeend', shows)
  // The second call returns at once, because `openingLogin` is set before the first one awaits
  // anything. Without that flag, both could open a login page.
  await Promise.all([auth.redirectToLogin(), auth.redirectToLogin()])
  expect(urlsOfOpenPages()).toEqual(then)
})

test('without consent, a prompt appears instead of the login page', async () => {
  privacy.clearAgreed()
  await navigation.relaunch('/pages/index/index')
  // The check for consent comes first, so nothing is opened and the index page stays alone.
  await auth.redirectToLogin()
  expect(await shownQuestion()).toContain('登录需要同意')
  expect(urlsOfOpenPages()).toHaveLength(1)
})
