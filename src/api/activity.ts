import { http, type RequestOptions } from '@/utils/request'
import type { ActivityForm } from '#shared/activityForm'
import type { ActivityRegistrant } from '#shared/signUp'
import type { SaveVersionFields } from './publishing'
import type { Activity, Id, Page } from './records'

/** A tab above a list of activities, and a tag of one. */
export interface ActivityTab {
  key: string
  label: string
  /** Of a tag that the server knows. */
  dicsid?: number
}

export interface ActivityCategory {
  id: number
  name: string
  ename: string
  icon: string
  /** How many have looked at it. */
  viewerCount: number
  /** When one type was asked for. */
  viewerAvatars?: string[]
}

export interface ActivityCategoryNode {
  id: number
  name: string
  children: { id: number; name: string }[]
}

/** Where the viewer is, as far as that is known. */
export interface ViewerLocation {
  latitude?: number
  longitude?: number
}

/** What a list is narrowed to; pages are counted from 1. */
export interface ActivityQuery extends ViewerLocation {
  tab: string
  page: number
  pageSize: number
  /** "time" keeps the order of time wherever the viewer is. */
  sort?: 'time'
  tagId?: number
  typeId?: Id
  city?: string
  /** "2026-03-05" */
  dateStart?: string
  dateEnd?: string
}

export interface PageOf<T> extends Page<T> {
  pageInfo?: { hasMore?: boolean }
}

export type ActivityPage = PageOf<Activity>

export interface ActivityDetail {
  id: number
  /** 1: deleted. */
  state?: number
  /** 0 draft, 1 public, 2 offline. */
  statusId?: number
  title: string
  startTime: string
  endTime: string
  /** The moments that both stand for at its place. */
  startAt?: number | null
  endAt?: number | null
  /** Paths joined by ";". */
  imgs: string
  coverImage: string
  tags: string[]
  categoryId?: number | null
  categoryName: string
  tagNames?: string
  author: { userId: number; avatar: string; nickname: string; industry: string; city: string }
  /** The organiser again. */
  addcode?: number
  locationName: string
  location: string
  locationLat: number | string | null
  locationLng: number | string | null
  distance: string
  joinedCount: number
  maxCount?: number
  maxPeople: number
  /** Until when one can sign up; empty: until its end. */
  deadline?: string
  deadlineAt?: number | null
  joinedAvatars: string[]
  wishCount: number
  wishAvatars: string[]
  /** HTML. */
  content: string
  detailImages?: string[]
  exhibitionId: number | null
  exhibitionName: string
  /** 1: for `feeAmount` yuan a person. */
  feeType: number
  feeAmount: number
  iWished: boolean
  isJoined: boolean
  chatGroupId: number | null
  /** The viewer follows the organiser. */
  isFollow: boolean
  cancelPolicy: string
  disclaimer: string
  /** For its organiser: names what is stored. */
  version?: string
}

/** An activity on its way. */
interface ActivitySubmission extends ActivityForm, SaveVersionFields {
  /** 0 for a new one. */
  id: Id
  /** What the server finds by itself goes along as well. */
  coverImage: string
  categoryName: string
  exhibitionName: string
}

/** Who looks for company. */
export interface ActivityBuddy {
  id: number
  nickname: string
  avatar: string
  catName: string
  playCount: number
}

/** What somebody offers to do together. */
export interface BuddyOffer {
  activityId: number
  user: {
    userId: number
    nickname: string
    /** 2 female, 0 not told. */
    gender: number
    avatar: string
    city: string
    business1: string
    business2: string
    constellation: string
  }
  tagName: string
  playAvatars: string[]
  playCount: number
  /** HTML. */
  description: string
  images: string[]
  startTime: string
  locationName: string
  distance: string
}

export interface ActivityParticipant {
  /** Null for somebody who comes along without an account. */
  userId: number | null
  nickName: string
  avatar: string
  city?: string
  industry?: string
  company?: string
  playedCount?: number
  playedWith?: string[]
  verified?: boolean
}

export interface ActivityHistoryItem extends Activity {
  tagName: string
  playAvatars: string[]
  playCount: number
}

export interface ActivityProfilePage {
  activityInfo: {
    nickname: string
    avatar: string
    banner: string
    gender: number
    city: string
    cityIsPublic: number
    business1: string
    business1IsPublic: number
    constellation: string
    playedWith: string[]
    playedWithCount: number
    activityPrefPublic: number
  }
  currentActivity: ActivityHistoryItem | null
  /** Null when the user hides them. */
  activityPrefs: { top1: string; top2: string; top3: string } | null
  activityHistory: ActivityHistoryItem[]
}

/** The settings of one's own page; a server may leave out what was never set. */
export interface ActivityTrailSettings {
  coverImage?: string
  isPublic?: number
  activityPrefs?: { top1?: string; top2?: string; top3?: string }
}

/** For pages that say themselves what has not come. */
const NO_TOAST = { errorToast: false }

/** "/open/api/activity": activities. */
export const activityApi = {
  getList: (query: ActivityQuery, options?: RequestOptions) =>
    http.get<ActivityPage>('/open/api/activity/list', query, options),

  getDetail: (id: Id, location: ViewerLocation = {}, options?: RequestOptions) =>
    http.get<ActivityDetail>(`/open/api/activity/detail/${encodeURIComponent(id)}`, location, options),

  getCategories: () =>
    http.get<ActivityCategory[] | { list?: ActivityCategory[] }>('/open/api/activity/categories'),

  getCategory: (typeId: Id) => http.get<ActivityCategory>('/open/api/activity/categories', { typeId }),

  /** The types that an organiser chooses from, with what lies below each. */
  getTypeTree: () => http.get<ActivityCategoryNode[]>('/open/dics/tree', { type: 8 }),

  /** The tags of one type; without a type, all. */
  getTabs: (typeId?: Id) =>
    http.get<ActivityTab[]>('/open/api/activity/tabs', { typeId: typeId || undefined }),

  getBuddies: () => http.get<ActivityBuddy[]>('/open/api/activity/buddies'),

  getOffers: (query: ViewerLocation & { page: number; pageSize: number; categoryId?: number }) =>
    http.get<PageOf<BuddyOffer>>('/open/api/activity/dazi-list', query),

  getParticipants: (activityId: Id, type: 'joined' | 'wish') =>
    http.get<Page<ActivityParticipant>>('/open/api/activity/users', {
      activityId,
      type,
      page: 1,
      pageSize: 20,
    }),

  /** Takes a place for each of them, for what the user has read; resolves with the number of the first ticket. */
  signUp: (
    activityId: Id,
    registrants: ActivityRegistrant[],
    shown: { feeAmount: number; startTime: string },
    clientId: string,
  ) =>
    http.post<string>('/open/api/activity/signup', {
      activityId,
      quantity: registrants.length,
      ...shown,
      registrants: JSON.stringify(registrants),
      clientId,
    }),

  /** What the clock at a place shows: "2026-12-30 08:05:00". */
  getClock: ({ lat, lng }: { lat: number; lng: number }) =>
    http.get<string>('/open/api/activity/clock', { latitude: lat, longitude: lng }, { silent: true }),

  /** The user's own of one `ACTIVITY_STATE`. */
  getMine: (statusId: number, page: number) =>
    http.get<PageOf<Activity & { signupCount: number }>>('/open/api/activity/mine', { statusId, page }),

  /** Resolves with the activity's id. */
  save: (activity: ActivitySubmission) => http.post<number>('/open/api/activity/save', activity),

  delete: (id: Id) => http.post<null>('/open/api/activity/delete', { id }),

  takeOffline: (id: Id) => http.post<null>('/open/api/activity/offline', { id }),

  /** What a user does with others. */
  getPage: (userId: Id) =>
    http.get<ActivityProfilePage>(`/open/api/activity/page/${encodeURIComponent(userId)}`, {}, NO_TOAST),

  /** What a user has taken part in. */
  getHistory: (userId: Id) =>
    http.get<ActivityHistoryItem[]>(`/open/api/activity/history/${encodeURIComponent(userId)}`, {}, NO_TOAST),

  getProfile: () => http.get<ActivityTrailSettings>('/open/api/activity/profile'),

  /** Changes one setting of the own page. */
  saveProfile: (change: { coverImage: string } | { isPublic: 0 | 1 }) =>
    http.postJson<null>('/open/api/activity/profile/save', change),
}
