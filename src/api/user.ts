import { http, type RequestOptions } from '@/utils/request'
import { type Id, type Page, type User } from './records'

/** Somebody's homepage. What its owner hides is missing. */
export interface PublicUserRecord {
  userId: number
  nickname: string
  username: string
  avatar: string
  cover: string
  bio: string
  signature: string
  sex: number
  tag: string
  tags: string[]
  province?: string
  city?: string
  title?: string
  company?: string
  business1?: string
  phone?: string
  email?: string
  cityIsPublic: number
  titleIsPublic: number
  business1IsPublic: number
  /** 1: exhibitions visited are hidden. */
  pianhaokaiguan: number
  followCount: number
  fanCount: number
  /** Verified as a person, an enterprise, in a role: one of `VERIFICATION`. */
  renzhengGr: number
  renzhengQy: number
  renzhengJs: number
  /** What they are verified as, in words. */
  identity: string
  /** Whom they look for; nobody in particular: none. */
  identities: string[]
  /** Keys of what stands on their card. */
  cardVisibleCustom: string[]
  isFollowing: boolean
  contactSetting: string
  exchanged: boolean
  matched: boolean
  /** How well they fit the viewer, in percent; 0 for guests and for oneself. */
  matchScore: number
}

/** "/open/user": users and who follows whom. */
export const userApi = {
  search: (keyword: string, options?: RequestOptions) =>
    http.get<Page<User>>('/open/api/search/users', { keyword }, options),

  /** Follows with 1, else unfollows. */
  follow: (targetUserId: Id, flag: number) =>
    flag === 1 ? userApi.followUser(targetUserId) : userApi.unfollowUser(targetUserId),

  followUser: (targetUserId: Id) => http.post<null>('/open/user/follow', { targetUserId }),

  unfollowUser: (targetUserId: Id) => http.post<null>('/open/user/unfollow', { targetUserId }),

  /** Whether the viewer follows somebody. */
  checkFollow: (userid: Id) =>
    http.get<{ isFollow?: boolean }>('/open/home/follow/check', { userid }, { silent: true }),

  /** Whoever shows somebody also says why there is nobody. */
  getUserInfo: (userId: Id) =>
    http.get<PublicUserRecord>('/open/user/info', { userId }, { errorToast: false }),

  getFriends: (userId: Id, page: number, pageSize: number) =>
    http.get<Page<User>>('/open/user/friends', { userId, page, pageSize }),

  getFollowing: (userId: Id, page: number, pageSize: number) =>
    http.get<Page<User>>('/open/user/following', { userId, page, pageSize }),

  getFans: (userId: Id, page: number, pageSize: number, keyword?: string) =>
    http.get<Page<User>>('/open/user/fans', { userId, page, pageSize, keyword }),

  getPendingFriends: (userId: Id, page: number, pageSize: number) =>
    http.get<Page<User>>('/open/user/pending', { userId, page, pageSize }),

  /** The pictures of somebody's newest posts. */
  getWorks: (userId: Id, limit: number, options?: RequestOptions) =>
    http.get<{ works: string[] }>('/open/user/works', { userId, limit }, options),

  getRecommendUsers: (count: number) =>
    http.get<Page<User>>('/open/user/recommend', { count }, { silent: true }),
}
