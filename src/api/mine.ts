/** Data of the signed-in user. */
import { http, type RequestOptions } from '@/utils/request'
import { postOnce } from '@/utils/request/idempotency'
import { ownZone } from '@/utils/text/momentText'
import type { Activity, Exhibition, Id, Page, Post, Product } from './records'

/** Kinds of entries in the user's drafts, favourites and history. Each has its own tab. */
export type OwnItemKind = 'work' | 'zhan' | 'product' | 'activity'

/** A draft, a favourite or an entry of the history: the record of its kind, with common fields for cards. */
export type OwnListItem = Partial<Omit<Post & Exhibition & Product & Activity, 'type' | 'imgs'>> & {
  /** Alternative field names in some replies. */
  targetId?: Id
  img?: string
  imgs?: string | string[]
  productType?: number
  time?: string
  activityTime?: string
  address?: string
  avatars?: string[]
  goingCount?: number
  /** Size of the cover, if known. */
  imgWidth?: number | null
  imgHeight?: number | null
  /** The entry is published, and this is its unpublished edit. */
  isEdited?: boolean
}

/** The user's planned exhibitions of one publisher. */
export interface PlanGroup {
  /** Null if the account was deleted. `tag`: tags joined by ",". */
  userInfo: { userId: number; nickname: string; avatar: string; tag: string } | null
  showList: PlannedExhibition[]
}

export interface PlannedExhibition extends Exhibition {
  /** When the user added it to the plan. */
  addtime: string
  memberAvatars: string[]
  /** Industry and its subcategory, joined by ",". */
  keyword: string
  area1name: string
  area2name: string
}

export interface BoughtReview {
  /** 1 to 5. */
  score: number
  content: string
  /** File keys joined by ";". */
  imgs: string
  /** Idempotency key. */
  clientId?: string
}

export interface MineSettings {
  followNotify: boolean
  interactionNotify: boolean
  systemNotify: boolean
  notifyEnabled: boolean
  personalizedEnabled: boolean
}

export interface ProfileRecord {
  userId: number
  username: string
  nickname: string
  avatar: string
  cover: string
  bio: string
  /** Province and city in one text, then separately. */
  city: string
  province: string
  cityName: string
  cityIsPublic: number
  profession: string
  titleIsPublic: number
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
  /** 1: the history of viewed exhibitions is hidden. */
  pianhaokaiguan: number
}

/** `title` is the same as `profession`. */
export type ProfileChange = Partial<ProfileRecord & { title: string }>

export interface DictEntry {
  id: number
  name: string
}

export interface Sticker {
  id: number
  url: string
  label: string
}

const DEDUPE = { dedupe: true }

const typeQuery = (type: string): string => (type ? `?type=${encodeURIComponent(type)}` : '')

export const getDraftList = (type: OwnItemKind, page = 1, pageSize = 20) =>
  http.get<Page<OwnListItem>>('/open/mine/draft', { type, page, pageSize })

/** All batch deletions resolve with the number of entries that are gone, including those deleted earlier. */
export const batchDeleteDrafts = (ids: Id[], type: OwnItemKind) =>
  http.postJson<number>(`/open/mine/draft/batch-delete${typeQuery(type)}`, ids, DEDUPE)

export const getCollectList = (type: OwnItemKind, page = 1, pageSize = 20) =>
  http.get<Page<OwnListItem>>('/open/mine/collect', { type, page, pageSize })

export const batchCancelCollect = (ids: Id[], type: OwnItemKind) =>
  http.postJson<number>(`/open/mine/collect/batch-cancel${typeQuery(type)}`, ids, DEDUPE)

export const getBrowseHistory = (
  type: OwnItemKind = 'work',
  page = 1,
  pageSize = 10,
  options?: RequestOptions,
) => http.get<Page<OwnListItem>>('/open/mine/browse', { type, page, pageSize }, options)

export const batchDeleteBrowseHistory = (ids: Id[], type: OwnItemKind | 'all' = 'all') =>
  http.postJson<number>(`/open/mine/browse/batch-delete${typeQuery(type)}`, ids, DEDUPE)

export const getPlanList = (page = 1, pageSize = 10) =>
  http.get<Page<PlanGroup>>('/open/mine/plan', { page, pageSize })

export const deletePlan = (id: Id) => http.post<null>('/open/mine/plan/delete', { id }, DEDUPE)

/** Path of a spreadsheet with these exhibitions. The download needs the login header. */
export const planSheetPath = (ids: Id[]): string =>
  `/open/mine/plan/export?${new URLSearchParams({ ids: ids.join(), zone: ownZone(), t: `${Date.now()}` })}`

export const submitOrderReview = (review: BoughtReview & { orderId: Id }) =>
  http.post<null>('/open/mine/order/review', review)

export const submitBookReview = (review: BoughtReview & { bookId: Id }) =>
  http.post<null>('/open/mine/book/review', review)

export const getMineSettings = () => http.get<Partial<MineSettings>>('/open/mine/settings')

export const updateMineSettings = (settings: Partial<MineSettings>) =>
  http.postJson<null>('/open/mine/settings/update', settings, DEDUPE)

export const getMineProfile = (options?: RequestOptions) =>
  http.get<ProfileRecord>('/open/mine/profile', {}, options)

export const updateMineProfile = (change: ProfileChange) =>
  http.postJson<null>('/open/mine/profile/update', change, DEDUPE)

export const checkUsername = (username: string) =>
  http.get<{ exists: boolean }>('/open/auth/checkUsername', { username })

/** `type`: 6 professions, 7 industries. */
export const getDictList = (type: number) => http.get<DictEntry[]>('/open/dics/list', { type })

export const getDictChildren = (parentId: Id) => http.get<DictEntry[]>('/open/dics/children', { parentId })

/** Provinces of China, grouped by initial. */
export const getProvinces = () => http.get<Record<string, DictEntry[]>>('/open/china-region/provinces')

export const getProvinceCities = (provinceId: Id) =>
  http.get<(DictEntry & { initial?: string })[]>('/open/china-region/cities', { provinceId })

export const getStickerList = () => http.get<Sticker[]>('/open/mine/sticker/list')

/** Resolves with the new sticker's id. */
export const addSticker = (url: string, label = '自定义') =>
  postOnce<number>('/open/mine/sticker/add', { url, label }, DEDUPE)

export const deleteSticker = (id: Id) => http.post<null>('/open/mine/sticker/delete', { id }, DEDUPE)

export const addToBlacklist = (blockedUserId: Id) =>
  http.post<null>('/open/mine/blacklist/add', { blockedUserId }, DEDUPE)

/** A blocked user. `id` is the entry's, not the user's. */
export interface BlacklistEntry {
  id: number
  nickname: string
  avatar: string
  industry: string
  address: string
  isDeleted: boolean
}

export const getBlacklist = (page: number, pageSize = 20) =>
  http.get<Page<BlacklistEntry>>('/open/mine/blacklist', { page, pageSize })

export const removeFromBlacklist = (id: Id) => http.post<null>('/open/mine/blacklist/remove', { id }, DEDUPE)
