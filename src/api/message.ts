/*
 * Reads, marks and deletes notices. The list methods go through `listNotices`, which fetches a
 * page and then passes the whole reply to `signListImages`; the other requests made here return
 * their reply directly. Nothing is cached in this module, so a list fetched earlier doesn't change
 * when its notices are marked or deleted, and callers have to update or reload it.
 */
import { http, type RequestOptions } from '@/utils/request'
import { signListImages } from '@/utils/media/signedUrl'
import type { NoticeType } from '#shared/messages'
import type { Id } from './records'
import { countUnreadNotices } from './unread'

export interface NoticeItem {
  messageid: number
  type: NoticeType
  /** Heading in the app's own words; "" for old notices. */
  title?: string
  content: string
  /** Epoch ms. */
  addtime: number
  /** URL of the page to open. */
  link: string
  img: string
  /** The user who caused the notice; repeated in `userid`, `nickname` and `imgurl`. */
  userx: number
  userxname: string
  userimgs: string
  userid: number
  nickname: string
  imgurl: string
  /** The receiver's own comment, if the notice is about an answer to it. */
  reviewid?: number
  reviewinfo?: string
}

export interface UnreadCounts {
  follow: number
  like: number
  collect: number
  comment: number
  at: number
  system: number
  activity: number
  total: number
}

/**
 * Last segment of the address. Only "list" is queried with `type` and `types`; the others get just
 * the page and its size.
 */
type NoticeList = 'follow' | 'like' | 'zan' | 'comment' | 'collect' | 'system' | 'activity' | 'list'

/**
 * The list is awaited first, so if that request fails, the error reaches the caller and nothing is
 * signed. `options` apply to the list request, not to the signing.
 */
async function listNotices(path: NoticeList, query: object, options?: RequestOptions) {
  return signListImages(await http.get<NoticeItem[]>(`/open/message/${path}`, query, options))
}

/** "/open/message": the notice centre. */
export const messageApi = {
  getFollowMessages: (page: number, pageSize: number) => listNotices('follow', { page, pageSize }),

  getLikeMessages: (page: number, pageSize: number) => listNotices('like', { page, pageSize }),

  /** Likes and favourites. */
  getZanMessages: (page: number, pageSize: number) => listNotices('zan', { page, pageSize }),

  getCommentMessages: (page: number, pageSize: number) => listNotices('comment', { page, pageSize }),

  getCollectMessages: (page: number, pageSize: number) => listNotices('collect', { page, pageSize }),

  getSystemMessages: (page: number, pageSize: number, options?: RequestOptions) =>
    listNotices('system', { page, pageSize }, options),

  getActivityMessages: (page: number, pageSize: number, options?: RequestOptions) =>
    listNotices('activity', { page, pageSize }, options),

  /** `types` are joined by ",". */
  getAllMessages: (
    page: number,
    pageSize: number,
    type?: NoticeType,
    types?: string,
    options?: RequestOptions,
  ) => listNotices('list', { page, pageSize, type, types: types || undefined }, options),

  getUnreadCount: countUnreadNotices,

  getStats: () => http.get<UnreadCounts>('/open/message/stats'),

  markAsRead: (messageId: Id) => http.post<null>('/open/message/read', { messageId }),

  markAllAsRead: () => http.post<null>('/open/message/readAll'),

  // Takes a single type, whereas `deleteMessagesByType` accepts several in one string.
  markAsReadByType: (type: NoticeType) => http.post<null>('/open/message/readByType', { type }),

  // The body is the bare array, such as `[4,5]`, without a field name, hence `postJson`. An empty
  // array isn't filtered out here.
  markAsReadBatch: (ids: Id[]) => http.postJson<null>('/open/message/read/batch', ids),

  deleteMessage: (messageId: Id) => http.post<null>('/open/message/delete', { messageId }),

  // Same form of body as in `markAsReadBatch`.
  deleteMessages: (ids: Id[]) => http.postJson<null>('/open/message/delete/batch', ids),

  /** `types` are joined by ",". */
  deleteMessagesByType: (types: string) => http.post<null>('/open/message/deleteByType', { types }),
}
