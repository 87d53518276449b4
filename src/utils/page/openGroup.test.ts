/*
 * Runs `openInvitedGroup` against a fake server and checks the requests sent, the page opened, the
 * dialog or toast shown and the returned membership. Navigation is spied on, so no page really
 * opens, and the dialog confirms itself at once.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'
import { fakeServer, ok, refused } from '@/testing/fakeServer'
import { privacy } from '@/utils/privacy'
import { openInvitedGroup } from './openGroup'

const push = vi.spyOn(navigation, 'push').mockResolvedValue(true)
const toast = vi.spyOn(dialogs, 'toast').mockImplementation(() => {})
const modal = vi.spyOn(dialogs, 'modal').mockResolvedValue({ confirmed: true, text: '' })

const GROUP = '/pages/messages/group_chat?sessionId=7'

beforeEach(() => privacy.markAgreed())

// `needFollow` 1 blocks joining only together with `isFollowing` false. Members and blocked guests
// must not send the join request.
test.each([
  { who: 'a member', access: { joined: true }, opens: GROUP },
  {
    who: 'an invited guest',
    access: { joined: false, needFollow: 0, isFollowing: false },
    joins: true,
    opens: GROUP,
  },
  {
    who: 'a follower',
    access: { joined: false, needFollow: 1, isFollowing: true },
    joins: true,
    opens: GROUP,
  },
  {
    who: 'a guest who has to follow the owner first',
    access: { joined: false, needFollow: 1, isFollowing: false, creatorId: 3 },
    asks: '需要先关注群主才能加入群聊',
    opens: '/pages/user/user?userId=3',
  },
  {
    who: 'a guest of a deleted group',
    access: { joined: false, status: 'group_not_exist' },
    says: '群聊不存在或已解散',
  },
])('an invitation takes $who to the right page', async ({ access, joins = false, opens, asks, says }) => {
  const seen = fakeServer(() => ok(access))
  // True only for members: a guest sent to the owner's page gets false although a page has opened.
  expect(await openInvitedGroup(7)).toBe(opens === GROUP)
  expect(seen.map(({ path }) => path)).toEqual([
    '/open/chat/checkJoin',
    ...(joins ? ['/open/chat/join'] : []),
  ])
  expect(push.mock.calls.map(([url]) => url)).toEqual(opens ? [opens] : [])
  expect([modal.mock.calls[0]?.[0].content, toast.mock.calls[0]?.[0]]).toEqual([asks, says])
})

test('the chat does not open if the user has left the page meanwhile', async () => {
  fakeServer(() => ok({ joined: true }))
  const pages = vi.spyOn(navigation, 'pages')
  // The page on top is read before the requests and again after them. Two different objects mean
  // that the user has moved on; the result is still true, because the membership holds.
  pages.mockReturnValueOnce([{ id: 1 }] as never).mockReturnValueOnce([{ id: 2 }] as never)
  expect(await openInvitedGroup(7)).toBe(true)
  expect(push).not.toHaveBeenCalled()
})

test('a refused guest sees the reason, and a double tap sends one request', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const seen = fakeServer(({ path }) =>
    path.endsWith('join') ? refused(460, '该群聊需要邀请才能加入') : ok({ joined: false }),
  )
  // The second call returns false at once, without waiting for the first.
  expect(await Promise.all([openInvitedGroup(7), openInvitedGroup(7)])).toEqual([false, false])
  // Both requests, the check and the join, come from the first tap.
  expect(seen).toHaveLength(2)
  expect(toast).toHaveBeenCalledExactlyOnceWith('该群聊需要邀请才能加入')
  expect(push).not.toHaveBeenCalled()
})
