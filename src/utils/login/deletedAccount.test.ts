/*
 * Lets the server refuse a request with 401 and follows what happens to the local data. The
 * refusal ends the session and triggers a second request, to `/open/user/info`, whose answer
 * decides: only the exact message `ACCOUNT_DELETED` deletes the draft.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import * as navigation from '@/platform/navigation'
import * as storage from '@/platform/storage'
import { startEmptyApp, urlsOfOpenPages } from '@/testing/app'
import { fakeServer, refused } from '@/testing/fakeServer'
import { auth } from '@/utils/auth'
import { privacy } from '@/utils/privacy'
import { http } from '@/utils/request'
import { ACCOUNT_DELETED } from '#shared/deletedAccount'

const DRAFT = 'post_local_draft_renzheng_geren_1'

beforeAll(() => startEmptyApp(['pages/index/index', 'pages/mine/mine']))

test.each([
  { answer: 'the account was deleted', reply: refused(404, ACCOUNT_DELETED), isKept: false },
  {
    answer: 'the account is unknown, as after restoring a backup',
    reply: refused(404, '用户不存在'),
    isKept: true,
  },
  { answer: 'nothing', reply: 'no reply' as const, isKept: true },
])(
  'when a login is refused and the server says $answer, drafts are kept: $isKept',
  async ({ reply, isKept }) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    localStorage.clear()
    privacy.markAgreed()
    auth.beginSession('token', { userId: 1 })
    storage.set(DRAFT, { name: '林小舟' })
    await navigation.relaunch('/pages/mine/mine')

    const seen = fakeServer(({ path }) =>
      path === '/open/user/info' ? reply : refused(401, '登录已过期，请重新登录'),
    )
    // The outcome of this request doesn't matter here, only the check that its refusal starts.
    await http.get('/open/message/unread', {}, { silent: true }).catch(() => {})
    await vi.waitFor(() => expect(seen.map(({ path }) => path)).toContain('/open/user/info'))
    // The check is recorded before its reply is handled, so the clean-up and a possible relaunch
    // need a moment more.
    await new Promise((resolve) => setTimeout(resolve, 50))
    expect([storage.get(DRAFT) !== null, auth.isLoggedIn()]).toEqual([isKept, false])
    // The open page requires a login, so it is left only when its user's data is deleted.
    expect(urlsOfOpenPages()[0]).toBe(isKept ? '/pages/mine/mine' : '/pages/index/index')
  },
)
