import { http, type RequestOptions } from '@/utils/request'
import type { Id, Page, User } from './records'

/** A user's public profile. Hidden fields are empty. */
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
  /** 1: the history of viewed exhibitions is hidden. */
  pianhaokaiguan: number
  followCount: number
  fanCount: number
  /** Verification as a person, an enterprise and in a role: one of `VERIFICATION` each. */
  renzhengGr: number
  renzhengQy: number
  renzhengJs: number
  /** Name of a verified enterprise, unlike `company`, which users change freely; or "". */
  verifiedCompany: string
  /** "企业认证" or "个人认证"; empty if not verified. */
  identity: string
  /** Identities that the user looks for; empty for any. */
  identities: string[]
  /** Keys of the fields on the user's card. */
  cardVisibleCustom: string[]
  isFollowing: boolean
  contactSetting: string
  exchanged: boolean
  matched: boolean
  /** Match with the viewer, in percent; 0 for guests and the user's own profile. */
  matchScore: number
}

/** "/open/user": users and follows. */
export const userApi = {
  search: (keyword: string, options?: RequestOptions) =>
    http.get<Page<User>>('/open/api/search/users', { keyword }, options),

  follow: (targetUserId: Id, flag: number) =>
    flag === 1 ? userApi.followUser(targetUserId) : userApi.unfollowUser(targetUserId),

  followUser: (targetUserId: Id) => http.post<null>('/open/user/follow', { targetUserId }),

  unfollowUser: (targetUserId: Id) => http.post<null>('/open/user/unfollow', { targetUserId }),

  checkFollow: (userid: Id) =>
    http.get<{ isFollow?: boolean }>('/open/home/follow/check', { userid }, { silent: true }),

  /** Pages show the reason themselves if the user isn't available. */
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

  /** The first image of each of the user's newest posts. */
  getWorks: (userId: Id, limit: number, options?: RequestOptions) =>
    http.get<{ works: string[] }>('/open/user/works', { userId, limit }, options),

  getRecommendUsers: (count: number) =>
    http.get<Page<User>>('/open/user/recommend', { count }, { silent: true }),
}
