import { http, type RequestOptions } from '@/utils/request'
import type { ActivityForm } from '#shared/activityForm'
import type { ActivityRegistrant } from '#shared/signUp'
import type { SaveVersionFields } from './publishing'
import type { Activity, Id, Page } from './records'

/** A tab above a list of activities: "全部", "热门" or a tag. */
export interface ActivityTab {
  key: string
  label: string
  /** Missing for the fixed tabs and for custom tags. */
  dicsid?: number
}

export interface ActivityCategory {
  id: number
  name: string
  ename: string
  icon: string
  /** Number of views of the category's current and upcoming activities. */
  viewerCount: number
  /** Only in `getCategory`. */
  viewerAvatars?: string[]
}

export interface ActivityCategoryNode {
  id: number
  name: string
  children: { id: number; name: string }[]
}

export interface ViewerLocation {
  latitude?: number
  longitude?: number
}

/** Filters of a list; pages start at 1. */
export interface ActivityQuery extends ViewerLocation {
  tab: string
  page: number
  pageSize: number
  /** The soonest first. Otherwise, a location puts the nearest first, except in the tab "hot". */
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

export interface ActivityDetail {
  id: number
  /** 1: deleted. */
  state?: number
  /** 0 draft, 1 public, 2 offline. */
  statusId?: number
  title: string
  startTime: string
  endTime: string
  /** `startTime` and `endTime` in epoch ms. */
  startAt?: number | null
  endAt?: number | null
  /** URLs joined by ";". */
  imgs: string
  coverImage: string
  tags: string[]
  categoryId?: number | null
  categoryName: string
  tagNames?: string
  author: { userId: number; avatar: string; nickname: string; industry: string; city: string }
  /** User id of the organiser. */
  addcode?: number
  locationName: string
  location: string
  locationLat: number | string | null
  locationLng: number | string | null
  distance: string
  joinedCount: number
  maxCount?: number
  maxPeople: number
  /** Sign-up deadline; empty: the end of the activity. */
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
  /** 1: costs `feeAmount` yuan per person. */
  feeType: number
  feeAmount: number
  iWished: boolean
  isJoined: boolean
  chatGroupId: number | null
  /** Whether the viewer follows the organiser. */
  isFollow: boolean
  cancelPolicy: string
  disclaimer: string
  /** For the organiser: id of the stored version. */
  version?: string
}

interface ActivitySubmission extends ActivityForm, SaveVersionFields {
  /** 0 for a new one. */
  id: Id
  /** Cover and names are for other servers: ours derives them from the other fields. */
  coverImage: string
  categoryName: string
  exhibitionName: string
}

/** A user who is looking for others to join their activity. */
export interface ActivityBuddy {
  id: number
  nickname: string
  avatar: string
  catName: string
  playCount: number
}

/** An activity for which a user is looking for others to join. */
export interface BuddyOffer {
  activityId: number
  user: {
    userId: number
    nickname: string
    /** 1 male, 2 female, 0 unknown. */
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
  /** Null for a companion whom another participant has signed up. */
  userId: number | null
  nickName: string
  avatar: string
  city?: string
  industry?: string
  company?: string
  playedCount?: number
  playedWith?: string[]
  verified?: boolean
  /** What was verified, unlike name and company, which users change freely. */
  verifiedAs?: string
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
  /** The activity that is on or next, or else the last one. */
  currentActivity: ActivityHistoryItem | null
  /** The activity that was published last. */
  latestActivity: ActivityHistoryItem | null
  /** Null if the user hides them from the viewer. */
  activityPrefs: { top1: string; top2: string; top3: string } | null
  /** Activities that the user organises, unlike `getHistory`. */
  activityHistory: ActivityHistoryItem[]
}

/** Settings of the user's own activity page. Some servers omit those that were never set. */
export interface ActivityTrailSettings {
  coverImage?: string
  isPublic?: number
  /** Other participants don't see the user's name and avatar. New accounts begin with a private trail, but named. */
  isAnonymous?: number
  activityPrefs?: { top1?: string; top2?: string; top3?: string }
}

/** For pages that show errors themselves. */
const NO_TOAST = { errorToast: false }

/** "/open/api/activity" */
export const activityApi = {
  getList: (query: ActivityQuery, options?: RequestOptions) =>
    http.get<PageOf<Activity>>('/open/api/activity/list', query, options),

  getDetail: (id: Id, location: ViewerLocation = {}, options?: RequestOptions) =>
    http.get<ActivityDetail>(`/open/api/activity/detail/${encodeURIComponent(id)}`, location, options),

  getCategories: () =>
    http.get<ActivityCategory[] | { list?: ActivityCategory[] }>('/open/api/activity/categories'),

  getCategory: (typeId: Id) => http.get<ActivityCategory>('/open/api/activity/categories', { typeId }),

  /** The tree of types that an organiser chooses from. */
  getTypeTree: () => http.get<ActivityCategoryNode[]>('/open/dics/tree', { type: 8 }),

  /** The tags of one activity type, or of all types, as tabs. */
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

  /** The server refuses if price or time differ from `shown`. Resolves with the number of the first ticket. */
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

  /** The local time at a place: "2026-12-30 08:05:00". */
  getClock: ({ lat, lng }: { lat: number; lng: number }) =>
    http.get<string>('/open/api/activity/clock', { latitude: lat, longitude: lng }, { silent: true }),

  /** The user's own activities. `statusId`: one of `ACTIVITY_STATE`. */
  getMine: (statusId: number, page: number) =>
    http.get<PageOf<Activity & { signupCount: number }>>('/open/api/activity/mine', { statusId, page }),

  /** Resolves with the activity's id. */
  save: (activity: ActivitySubmission) => http.post<number>('/open/api/activity/save', activity),

  delete: (id: Id) => http.post<null>('/open/api/activity/delete', { id }),

  takeOffline: (id: Id) => http.post<null>('/open/api/activity/offline', { id }),

  getProfilePage: (userId: Id) =>
    http.get<ActivityProfilePage>(`/open/api/activity/page/${encodeURIComponent(userId)}`, {}, NO_TOAST),

  /** Activities that a user has signed up for. */
  getHistory: (userId: Id) =>
    http.get<ActivityHistoryItem[]>(`/open/api/activity/history/${encodeURIComponent(userId)}`, {}, NO_TOAST),

  getTrailSettings: () => http.get<ActivityTrailSettings>('/open/api/activity/profile'),

  saveTrailSettings: (change: { coverImage: string } | { isPublic: 0 | 1 }) =>
    http.postJson<null>('/open/api/activity/profile/save', change),
}
