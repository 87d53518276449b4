import type { Id, Page, User } from '@/api/records'
import { userApi } from '@/api/user'

export type ContactTab = 'friends' | 'pending' | 'following' | 'fans'

/** How to load a list of contacts, and its texts for when it is empty. */
interface ContactList {
  load(userId: Id, page: number, pageSize: number): Promise<{ data: Page<User> | null }>
  empty: string
  /** Tip for the owner of the list. */
  hint: string
  hintOfOther: string
}

export const CONTACT_LISTS: Record<Exclude<ContactTab, 'pending'>, ContactList> = {
  friends: {
    load: userApi.getFriends,
    empty: '暂无好友',
    hint: '快去关注别人成为好友吧',
    hintOfOther: '',
  },
  following: {
    load: userApi.getFollowing,
    empty: '暂无关注',
    hint: '快去关注感兴趣的人吧',
    hintOfOther: 'TA 还没有关注任何人',
  },
  fans: {
    load: userApi.getFans,
    empty: '暂无粉丝',
    hint: '发布优质内容吸引粉丝吧',
    hintOfOther: 'TA 还没有粉丝',
  },
}

/** The button beside a user: opens a chat, or changes whether they are followed. */
export type ContactAction = 'chat' | 'unfollow' | 'follow' | 'followBack'

export const ACTION_TEXTS: Record<ContactAction, string> = {
  chat: '私信',
  unfollow: '已关注',
  follow: '关注',
  followBack: '回关',
}

/** `isOwn`: the list belongs to the signed-in user. */
export function contactAction(user: User, tab: ContactTab, isOwn: boolean): ContactAction {
  if (tab === 'friends') return 'chat'
  if (!isOwn && user.isFollowing) return user.isFollowed ? 'chat' : 'unfollow'
  if (!isOwn) return 'follow'
  if (tab === 'fans') return user.isMutual ? 'chat' : 'followBack'
  return user.isFriend ? 'chat' : 'unfollow'
}

/** Profession and city, or else the province. */
export function formatLocation({ title, city, province }: User): string {
  return [title, city].filter(Boolean).join(' · ') || province || ''
}
