/*
 * Tests the HTTP client from the call to what the user notices, with a fake server that records
 * requests and gives chosen replies. A test usually sets the session and consent, makes a call,
 * then looks at the recorded requests, the error, the toast and the login handlers. Time is faked,
 * so toasts disappear only when a test advances it. The client module is shared by the tests up to
 * the last one, which loads a fresh copy, so what it has learned about the server carries over.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeServer, type FakeReply, deferredReply, ok, refused } from '@/testing/fakeServer'
import { shownQuestion, shownToast } from '@/testing/shown'
import { networkState } from '@/utils/offline/networkState'
import { HOUR_MS } from '#shared/durations'
import { privacy } from '../privacy'
import { getToken, setToken, setUserInfo } from '@/utils/login/session'
import { isErrorAlreadyToasted } from './showFailure'
import { http, withInlineErrors, setLoginHandlers } from '.'

const HTML_ERROR_PAGE: FakeReply = { body: '\n<!DOCTYPE html><p>Bad gateway' }

const loginHandlers = { openLoginPage: vi.fn(), endSession: vi.fn(), askForLogin: vi.fn() }
// The client calls these mocks instead of real login pages, and `calledHandlers` reads from them
// what a reply has set off.
setLoginHandlers(loginHandlers)

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.useFakeTimers()
  // The client's module state outlives a test, so without this step a toast could be held back
  // because of one in the test before.
  vi.advanceTimersByTime(HOUR_MS) // past earlier toasts and the minimum time between two
  localStorage.clear()
  privacy.markAgreed()
})

test('a GET omits null and undefined parameters, and only these', async () => {
  const [seen] = await requestsOf(() =>
    http.get('/list?a=1', { p: 0, q: '', r: null, s: undefined, t: false }),
  )
  expect(seen.query).toEqual({ a: '1', p: '0', q: '', t: 'false' })
})

test('a form keeps null as an empty field and sends lists as JSON', async () => {
  const [seen] = await requestsOf(() => http.post('/save', { p: 0, r: null, s: undefined, ids: [1, 2] }))
  expect(Object.fromEntries(new URLSearchParams(seen.body))).toEqual({ p: '0', r: '', ids: '[1,2]' })
})

test('a JSON request sends the current token, even if the caller sets another one', async () => {
  setToken('abc')
  // Only `Authorization` is overridden by the client; the other header of the caller must arrive
  // unchanged.
  const header = { Authorization: 'other', 'X-Trace': '1' }
  const [seen] = await requestsOf(() => http.postJson('/save', [1, null], { header }))
  expect(seen.body).toBe('[1,null]')
  expect(seen.headers).toEqual({
    'Content-Type': 'application/json',
    Authorization: 'abc',
    'Idempotency-Key': expect.any(String),
    'X-Trace': '1',
  })
})

test.each<{ rule: string; body: unknown }>([
  { rule: 'code 0', body: { code: 0 } },
  { rule: 'code 200', body: { code: 200, data: [] } },
  { rule: 'a body without a code', body: [1, 2] },
])('$rule is a success and is returned unchanged', async ({ body }) => {
  fakeServer(() => ({ body }))
  expect(await http.get('/any')).toEqual(body)
})

const NOT_LOGGED_IN = '您还没有登录'

// `message` is what the error carries and `toast` what the user sees. A row without `code` expects
// an error without that property, and one without `login` expects no handler call. The last two
// rows show that either the code 401 or the text of an expired login ends the session, even with
// the code 500; the login question then takes the place of the toast.
test.each<{
  reply: FakeReply
  message: string
  toast: string
  code?: number
  login?: string[]
}>([
  { reply: { status: 401 }, message: NOT_LOGGED_IN, toast: NOT_LOGGED_IN, login: ['openLoginPage'] },
  { reply: { status: 404 }, message: '接口不存在: http://localhost:3000/any', toast: '接口不存在(404)' },
  { reply: { status: 502 }, message: '服务器错误', toast: '服务器错误' },
  { reply: HTML_ERROR_PAGE, message: '后端返回了错误页面: http://localhost:3000/any', toast: '接口返回异常' },
  { reply: refused(1001, ''), message: '操作失败', toast: '操作失败', code: 1001 },
  { reply: { ...refused(409, '已报名'), status: 409 }, message: '已报名', toast: '已报名', code: 409 },
  {
    reply: refused(500, '登录已过期'),
    message: '登录已过期',
    toast: '',
    code: 500,
    login: ['endSession', 'askForLogin'],
  },
  {
    reply: refused(401, '没有权限'),
    message: '没有权限',
    toast: '',
    code: 401,
    login: ['endSession', 'askForLogin'],
  },
])('the reply $reply shows the toast "$toast"', async ({ reply, message, toast, code, login }) => {
  fakeServer(() => reply)
  const failure = await http.get('/any').catch((error) => error)
  expect(failure).toMatchObject({ message, ...(code && { code, data: reply.body }) })
  // `toMatchObject` ignores additional properties, so a `code` that shouldn't be there needs its
  // own check.
  expect('code' in failure).toBe(code !== undefined)
  expect(await shownToast()).toBe(toast)
  // This holds for the rows with an empty toast too: the login question has already told the user,
  // so a page must not report the error again.
  expect(isErrorAlreadyToasted(failure)).toBe(true)
  expect(calledHandlers()).toEqual(login ?? [])

  vi.runAllTimers() // hides the toast
  await shownToast()
  vi.clearAllMocks()
  // `silent` suppresses toast, login handlers and log, but the promise still rejects with the same
  // message. `errorToast: false`, tested below, suppresses only the toast and leaves the login
  // handling in place.
  expect((await http.get('/any', {}, { silent: true }).catch((error) => error)).message).toBe(message)
  expect(calledHandlers()).toEqual([])
  expect(await shownToast()).toBe('')
  expect(console.error).not.toHaveBeenCalled()

  await http.get('/any', {}, { errorToast: false }).catch(() => {})
  expect(calledHandlers()).toEqual(login ?? [])
  expect(await shownToast()).toBe('')
})

test('with inline errors, only reasons given by the server are shown as a toast', async () => {
  const replies = [
    'no reply' as const,
    { status: 404 },
    { status: 502 },
    HTML_ERROR_PAGE,
    refused(409, '已下架'),
  ]
  const toasts: string[] = []
  for (const reply of replies) {
    fakeServer(() => reply)
    await withInlineErrors(() => http.get('/any')).catch(() => {})
    toasts.push(await shownToast())
    vi.runAllTimers() // hides the toast
    await shownToast()
  }
  expect(toasts).toEqual(['', '', '', '', '已下架'])
})

test('without consent, reads pass and writes ask for it', async () => {
  privacy.clearAgreed()
  privacy.setBrowseMode()
  const seen = fakeServer(() => ({ status: 401 }))

  await expect(http.post('/like')).rejects.toThrow('privacy_not_agreed')
  await expect(http.upload('/file', '_doc/a.jpg')).rejects.toThrow('privacy_not_agreed')
  expect(await shownQuestion()).toContain('该功能需要同意《服务协议》与《隐私政策》后才能使用。')
  // Both writes were rejected before anything was sent.
  expect(seen).toEqual([])

  // While browsing without consent, a 401 is expected, so it leads neither to the login page nor
  // to a toast.
  await expect(http.get('/list')).rejects.toThrow('privacy_browsing_only')
  expect(calledHandlers()).toEqual([])
  expect(await shownToast()).toBe('')
})

test('deduplication: identical calls of one user share a request, calls with other nested values do not', async () => {
  const seen = fakeServer(() => ok())
  const post = (data: object) => http.post('/like', data, { dedupe: true })

  // The different order of the keys must not matter. Getting the very same reply object shows that
  // the calls shared one request.
  const [first, second] = await Promise.all([post({ b: 2, a: 1 }), post({ a: 1, b: 2 })])
  expect(first).toBe(second)
  expect(seen).toHaveLength(1)

  // The first request is finished, so this equal call is sent again: deduplication covers only
  // calls under way. With the four below, that makes 1 + 1 + 4 = 6 requests. The last two would
  // look alike if fields were joined without escaping.
  await post({ a: 1, b: 2 })
  await Promise.all([
    post({ a: { id: 1 } }),
    post({ a: { id: 2 } }),
    post({ a: '1&b=2' }),
    post({ a: '1', b: '2' }),
  ])
  expect(seen).toHaveLength(6)

  const ofOneUser = post({ a: 1 })
  // The user changes while the first call is under way. The second has equal data but must not
  // receive the other user's reply, so both are sent: 6 + 2 = 8.
  setUserInfo({ userId: 2 })
  await Promise.all([ofOneUser, post({ a: 1 })])
  expect(seen).toHaveLength(8)
})

test.each<{ rule: string; reply: FakeReply }>([
  {
    rule: 'in the header, also of a refusal',
    reply: { ...refused(7, '不行'), headers: { Authorization: 'new' } },
  },
  { rule: 'in the data', reply: ok({ token: 'new' }) },
])('a refreshed token $rule replaces the current one', async ({ reply }) => {
  for (const before of ['old', '']) {
    setToken(before)
    fakeServer(() => reply)
    await http.get('/any').catch(() => {})
    expect(getToken()).toBe('new')
  }
})

test.each<{ rule: string; reply: FakeReply }>([
  { rule: 'a refreshed token', reply: ok({ token: 'refreshed' }) },
  { rule: 'an expired login', reply: refused(401, '登录已过期') },
  { rule: 'a refused request', reply: { status: 401 } },
])('$rule in a late reply does not affect the next session', async ({ reply }) => {
  // The empty token stands for a logout during the call, the other one for a login with a
  // different account.
  for (const next of ['', 'token of another account']) {
    setToken('old')
    const late = deferredReply<FakeReply>()
    fakeServer(() => late.reply)
    const call = http.get('/any').catch(() => {})

    setToken(next)
    late.give(reply)
    await call
    expect(getToken()).toBe(next)
    expect(calledHandlers()).toEqual([])
  }
})

test('consent and token are read when the call is made', async () => {
  setToken('abc')
  const seen = fakeServer(() => ok())
  const logout = http.post('/logout')
  // The request may not have left yet at this point, but it must still go out with the token and
  // consent of the moment of the call.
  setToken('')
  privacy.clearAgreed()
  await logout
  expect(seen[0].headers.Authorization).toBe('abc')
})

test('a write without a reply is retried once with the same idempotency key, and only the outcome is reported', async () => {
  const listener = vi.fn()
  const unsubscribe = networkState.subscribeRequest(listener)
  const replies = ['no reply' as const, ok(1)]
  // A retry needs an earlier reply showing that the server knows idempotency keys. The tests above
  // have already received one through the same client.
  const seen = fakeServer(() => replies.shift()!)
  setToken('abc')
  const call = http.post('/close', { id: 1 })
  setToken('') // a logout in the meantime doesn't affect it
  expect(await call).toMatchObject({ data: 1 })
  expect(seen).toHaveLength(2)
  expect(seen[1]).toEqual(seen[0])
  // The first failure isn't reported to the listeners, so the app doesn't appear offline for a
  // moment when the retry succeeds.
  expect(listener.mock.calls).toEqual([[true, undefined]])
  unsubscribe()
})

test('no reply makes the app offline, with one toast and no secret in the log', async () => {
  fakeServer(() => 'no reply')
  const call = () => http.post('/open/auth/qrconfirm?token=s3cret', { password: 's3cret' })
  const failures = await Promise.all([call(), call()].map((failing) => failing.catch((error) => error)))

  expect(failures[0]).toMatchObject({ errMsg: expect.stringContaining('request:fail') })
  expect(failures[0]).not.toHaveProperty('code')
  expect(networkState.isOffline()).toBe(true)
  expect(await shownToast()).toBe(networkState.SERVER_FAIL_TOAST_TEXT)
  expect(JSON.stringify(vi.mocked(console.error).mock.calls)).toContain('/open/auth/qrconfirm?token=***')
  expect(JSON.stringify(vi.mocked(console.error).mock.calls)).not.toContain('s3cret')

  // Even a server error is a reply, so it proves that the connection is back and ends the offline
  // state.
  fakeServer(() => ({ status: 500 }))
  await http.get('/any').catch(() => {})
  expect(networkState.isOffline()).toBe(false)
})

test.each([
  { what: 'a write that gets no reply at all', send: () => http.post('/close'), count: 2 },
  { what: 'a read', send: () => http.get('/list'), count: 1 },
  { what: 'a background write', send: () => http.post('/seen', {}, { background: true }), count: 1 },
  { what: 'a write without a network', send: () => http.post('/close'), isOnline: false, count: 1 },
  {
    what: 'a write on a phone that slept meanwhile',
    send: () => http.post('/clear'),
    sleepMs: HOUR_MS,
    count: 1,
  },
])('$what is sent $count times', async ({ send, isOnline = true, sleepMs = 0, count }) => {
  const onLine = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(isOnline)
  const seen = fakeServer(() => {
    // The clock jumps while the request is under way, without firing timers. After an hour, the
    // client no longer repeats the write.
    vi.setSystemTime(Date.now() + sleepMs)
    return 'no reply'
  })
  await expect(send()).rejects.toThrow('no reply')
  expect(seen).toHaveLength(count)
  onLine.mockRestore()
})

test("a write isn't retried before the server has said that it knows idempotency keys", async () => {
  // A fresh copy of the client has forgotten the replies of the tests above, so it starts without
  // knowing whether the server supports the keys.
  vi.resetModules()
  const { http: client } = await import('.')
  // `/old` answers with no headers at all, `/new` with the fake server's default ones. Only after
  // the latter is the failed write sent a second time.
  const seen = fakeServer(({ path }) =>
    path === '/write' ? 'no reply' : { ...ok(), headers: path === '/old' ? {} : undefined },
  )
  for (const path of ['/old', '/new']) {
    await client.get(path)
    await client.post('/write', {}, { silent: true }).catch(() => {})
  }
  expect(seen.map(({ path }) => path)).toEqual(['/old', '/write', '/new', '/write', '/write'])
})

async function requestsOf(call: () => Promise<unknown>) {
  const seen = fakeServer(() => ok())
  await call()
  return seen
}

function calledHandlers(): string[] {
  // The names come in the order of `loginHandlers`, not in the order of the calls, so expected
  // lists must follow that order.
  return Object.entries(loginHandlers).flatMap(([name, handler]) => (handler.mock.calls.length ? [name] : []))
}
