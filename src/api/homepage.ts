/** The contents of homepages: the signed-in user's ("mine") and other users'. */
import { http, type RequestOptions } from '@/utils/request'
import type { LoggedInUser } from '@/utils/login/session'
import type { Exhibition, Id, Page, Post, Product } from './records'
import { userApi } from './user'

/** An exhibition that a user has viewed. Some servers omit fields. */
export interface ExpoHistoryItem extends Partial<Exhibition> {
  /** Time of the last view. */
  joinTime?: string
  addtime?: string
  playAvatars?: string[]
  playCount?: number
}

export const getMineUserInfo = (options?: RequestOptions) =>
  http.get<LoggedInUser>('/open/mine/userinfo', {}, options)

/** Posts, videos and questions; `p` starts at 0. */
export const getMineWorks = (p: number) => http.get<Page<Post>>('/open/mine/lord', { p })

export const getMineZhanList = (page = 1, pageSize = 10) =>
  http.get<Page<Exhibition>>('/open/mine/zhan', { page, pageSize })

/** `type`: one of `PRODUCT_TYPE`, or null for both. */
export const getMineProductList = (type: Id | null = null, page = 1, pageSize = 10) =>
  http.get<Page<Product>>('/open/mine/product', { page, pageSize, type: type === '' ? null : type })

export const fetchUserPublicInfo = userApi.getUserInfo

/** `getMineWorks` for any user. */
export const fetchUserWorks = (userId: Id, page = 0, pageSize = 10) =>
  http.get<Page<Post>>('/open/user/lord', { userId, pageSize, page: page || undefined })

export const fetchUserExhibitions = (userId: Id, page = 1, pageSize = 10) =>
  http.get<Page<Exhibition>>('/open/user/zhan', { userId, page, pageSize })

export const fetchUserProducts = (userId: Id, type: Id | null = null, page = 1, pageSize = 10) =>
  http.get<Page<Product>>('/open/user/product', { userId, type, page, pageSize })

/** Exhibitions that a user has viewed; empty for others if the user hides them. */
export const fetchUserExpoHistory = (userId: Id, page = 1, pageSize = 6) =>
  http.get<Page<ExpoHistoryItem>>('/open/user/expo-history', { userId, page, pageSize })
