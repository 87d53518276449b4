/*
 * Checks which button a user gets in the contact lists and how the lists react when someone is
 * unfollowed elsewhere. The pure helpers are tested with tables; the three pages are mounted
 * against a fake server that hands out prepared replies, and follow changes arrive as events.
 */
import { shallowMount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import type { User } from '@/api/records'
import * as events from '@/platform/events'
import { deferredReply, type FakeReply, fakeServer, ok } from '@/testing/fakeServer'
import { setUserInfo } from '@/utils/login/session'
import Friends from '../tongxunlv.vue'
import Fans from '../tongxunlv_fensi.vue'
import Following from '../tongxunlv_guanzhu.vue'
import { contactAction, formatLocation } from './contactLists'

test.each([
  { tab: 'friends', isOwn: true, user: {}, action: 'chat' },
  { tab: 'fans', isOwn: true, user: { isMutual: true }, action: 'chat' },
  { tab: 'fans', isOwn: true, user: {}, action: 'followBack' },
  { tab: 'following', isOwn: true, user: { isFriend: true }, action: 'chat' },
  { tab: 'following', isOwn: true, user: { isFollowing: true }, action: 'unfollow' },
  { tab: 'fans', isOwn: false, user: { isFollowing: true, isFollowed: true }, action: 'chat' },
  { tab: 'fans', isOwn: false, user: { isFollowing: true }, action: 'unfollow' },
  { tab: 'following', isOwn: false, user: { isFollowed: true }, action: 'follow' },
] as const)('among $tab (own: $isOwn), $user gets "$action"', ({ tab, isOwn, user, action }) => {
  expect(contactAction(user as Partial<User> as User, tab, isOwn)).toBe(action)
})

test.each([
  [{ title: '策展人', city: '上海', province: '上海' }, '策展人 · 上海'],
  [{ province: '浙江' }, '浙江'],
  [{}, ''],
])('%o is described as "%s"', (user, text) => {
  expect(formatLocation(user as User)).toBe(text)
})

/**
 * With all flags set, both users start as "chat" on each page, so a different button can only come
 * from the event.
 */
const friend = { isFollowing: true, isFollowed: true, isMutual: true, isFriend: true }
const usersReply = (...ids: number[]): FakeReply =>
  ok({ list: ids.map((userId) => ({ ...friend, userId })), hasMore: false })

/** Opens the signed-in user's list. `actions` returns its rows with their buttons. */
async function openContacts(
  page: typeof Fans | typeof Following | typeof Friends,
  ...replies: (FakeReply | Promise<FakeReply>)[]
) {
  setUserInfo({ userId: 1 })
  // Replies are used up in the order of the requests: the first serves `loadData`, the second a
  // later reload.
  fakeServer(() => replies.shift()!)
  const { vm } = shallowMount(page)
  await vm.loadData()
  return { vm, actions: () => vm.list.map((user) => `${user.userId} ${vm.actionFor(user)}`) }
}

// Fans keep the row and change its button, the user's own followed list loses the row, and friends
// are loaded again because only the server knows who remains a friend.
test.each([
  { page: Fans, tab: 'fans', later: [], shown: ['2 followBack', '3 chat'] },
  { page: Following, tab: 'following', later: [], shown: ['3 chat'] },
  { page: Friends, tab: 'friends', later: [3], shown: ['3 chat'] },
  { page: Friends, tab: 'friends', later: [2, 3], shown: ['2 chat', '3 chat'] }, // they have exchanged cards
])(
  'after unfollowing a user on their homepage, the list of $tab shows $shown',
  async ({ page, later, shown }) => {
    const { actions } = await openContacts(page, usersReply(2, 3), usersReply(...later))
    // The event carries the id as a string while the rows hold numbers, so this also covers the
    // comparison by `String`.
    events.emit('user:follow', { userId: '2', follows: false })
    await vi.waitFor(() => expect(actions()).toEqual(shown))
  },
)

test('a reply that was on its way does not undo a change of the list', async () => {
  const older = deferredReply<FakeReply>()
  const { vm, actions } = await openContacts(Fans, usersReply(2, 3), older.reply)
  // The reload must start before the event and can't be awaited yet, as its reply is given only
  // afterwards. That reply still calls user 2 mutual, which would bring back "2 chat".
  const reload = vm.revalidateList()
  events.emit('user:follow', { userId: '2', follows: false })
  older.give(usersReply(2, 3))
  await reload
  expect(actions()).toEqual(['2 followBack', '3 chat'])
})
