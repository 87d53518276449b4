/** The signed-in user's own data. */
import { http, type RequestOptions } from '@/utils/request'
import { postOnce } from '@/utils/request/postOnce'
import { type Activity, type Exhibition, type Id, type Page, type Post, type Product } from './records'

export type BrowseType = 'work' | 'product' | 'zhan' | 'activity'

/** Exhibitions that the user wants to see, gathered by their publisher. */
export interface Plan {
  userInfo: { userId: number; nickname: string; avatar: string; tag: string }
  showList: (Exhibition & {
    addtime: string
    memberAvatars: string[]
    keyword: string
    area1name: string
    area2name: string
  })[]
}

export interface BoughtReview {
  /** 1 to 5. */
  score: number
  content: string
  /** Object keys joined by ";". */
  imgs: string
}

export interface MineSettings {
  followNotify: boolean
  interactionNotify: boolean
  systemNotify: boolean
  notifyEnabled: boolean
  personalizedEnabled: boolean
}

export interface MineProfile {
  userId: number
  username: string
  nickname: string
  avatar: string
  cover: string
  bio: string
  /** Place, as shown and in its parts. */
  city: string
  province: string
  cityName: string
  cityIsPublic: number
  profession: string
  titleIsPublic: number
  /** Industry, as shown and in its parts. */
  business1: string
  business1Id: number
  business1Name: string
  business1IsPublic: number
  company: string
  email: string
  tags: string[]
  tag: string
  constellation: string
  gender: number
  genderName: string
  birthday: string
  /** 1: exhibitions visited are hidden. */
  pianhaokaiguan: number
}

/** What can be changed; `title` is the profession again. */
export type ProfileChange = Partial<MineProfile & { title: string }>

export interface DictEntry {
  id: number
  name: string
}

export interface Sticker {
  id: number
  url: string
  label: string
}

const once = { dedupe: true }

export const getBrowseHistory = (type: BrowseType = 'work', page = 1, pageSize = 10) =>
  http.get<Page<Post | Product | Exhibition | Activity>>('/open/mine/browse', { type, page, pageSize })

export const batchDeleteBrowseHistory = (ids: Id[], type: BrowseType | 'all' = 'all') =>
  http.postJson<null>(`/open/mine/browse/batch-delete?type=${encodeURIComponent(type)}`, ids, once)

export const getPlanList = (page = 1, pageSize = 10) =>
  http.get<Page<Plan>>('/open/mine/plan', { page, pageSize })

export const submitOrderReview = (review: BoughtReview & { orderId: Id }) =>
  http.post<null>('/open/mine/order/review', review)

export const submitBookReview = (review: BoughtReview & { bookId: Id }) =>
  http.post<null>('/open/mine/book/review', review)

export const getMineSettings = () => http.get<Partial<MineSettings>>('/open/mine/settings')

export const updateMineSettings = (settings: Partial<MineSettings>) =>
  http.postJson<null>('/open/mine/settings/update', settings, once)

export const getMineProfile = (options?: RequestOptions) =>
  http.get<MineProfile>('/open/mine/profile', {}, options)

export const updateMineProfile = (change: ProfileChange) =>
  http.postJson<null>('/open/mine/profile/update', change, once)

/** Whether somebody else has this name. */
export const checkUsername = (username: string) =>
  http.get<{ exists: boolean }>('/open/auth/checkUsername', { username })

/** `type`: 6 professions, 7 industries. */
export const getDictList = (type: number) => http.get<DictEntry[]>('/open/dics/list', { type })

export const getDictChildren = (parentId: Id) => http.get<DictEntry[]>('/open/dics/children', { parentId })

/** The provinces of China by their initials. */
export const getProvinces = () => http.get<Record<string, DictEntry[]>>('/open/china-region/provinces')

export const getProvinceCities = (provinceId: Id) =>
  http.get<(DictEntry & { initial?: string })[]>('/open/china-region/cities', { provinceId })

export const getStickerList = () => http.get<Sticker[]>('/open/mine/sticker/list')

/** Resolves with the new sticker's id. */
export const addSticker = (url: string, label = '自定义') =>
  postOnce<number>('/open/mine/sticker/add', { url, label }, once)

export const deleteSticker = (id: Id) => http.post<null>('/open/mine/sticker/delete', { id }, once)

export const addToBlacklist = (blockedUserId: Id) =>
  http.post<null>('/open/mine/blacklist/add', { blockedUserId }, once)
