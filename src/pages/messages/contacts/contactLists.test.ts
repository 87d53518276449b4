import { expect, test } from 'vitest'
import type { User } from '@/api/records'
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
