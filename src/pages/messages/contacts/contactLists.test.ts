import { shallowMount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import type { User } from '@/api/records'
import * as events from '@/platform/events'
import { fakeServer, ok } from '@/testing/fakeServer'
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

test.each([
  { page: Fans, tab: 'fans', shown: ['followBack', 'chat'] },
  { page: Following, tab: 'following', shown: ['chat'] },
  { page: Friends, tab: 'friends', shown: ['chat'] },
])('after unfollowing a user on their homepage, the list of $tab is up to date', async ({ page, shown }) => {
  setUserInfo({ userId: 1 })
  const friend = { isFollowing: true, isFollowed: true, isMutual: true, isFriend: true }
  fakeServer(() => ok({ list: [2, 3].map((userId) => ({ ...friend, userId })), hasMore: false }))
  const { vm } = shallowMount(page)
  await vm.loadData()
  events.emit('user:follow', { userId: '2', follows: false })
  expect(vm.list.map(vm.actionFor)).toEqual(shown)
})
