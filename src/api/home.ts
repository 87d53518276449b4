import { http, type RequestOptions } from '@/utils/request'
import type { Comment, Id, Page, Post, PostDetail } from './records'

export interface FeedQuery {
  /** Page, starts at 0. */
  p: number
  pagetype: 'all' | 'video' | 'zhanhui'
  /** With `pagetype` "all": 1 for recommended posts of all kinds, 0 for the newest picture posts. */
  istuijian?: 0 | 1
  scene?: string
  seed?: string | number
  /** With `pagetype` "zhanhui": the area in which to find exhibitions. */
  province?: string
  city?: string
  latitude?: number
  longitude?: number
}

export interface FeedPage extends Page<Post> {
  /** Seed of the random order, to be sent for the next page. */
  seed?: string | number
}

/** A post with its text and details of the author, for full-width rows. Some servers omit fields. */
export interface RowPost extends Post {
  /** HTML. */
  content?: string
  othername?: string
  summary?: string
  /** 1 group tour, 2 visa service. */
  producetype?: number
  username?: string
  usertitle?: string
  isFriend?: boolean
  business1?: string
  business2?: string
  city?: string
  /** City of publication. */
  location?: string
  /** Author data; takes precedence over the same fields of the post. */
  zuozhe?: Partial<Pick<RowPost, 'imgurl' | 'nickname' | 'business1' | 'business2' | 'city'>>
  userId?: Id
  userid?: Id
  reviewcount?: number
  collect?: number
}

export interface FollowedPage extends Page<RowPost> {
  /** Server time in epoch ms. */
  now?: number
}

export interface CommentPage {
  pinglunlist: Comment[]
  pingluncount: number
  childcount: number
}

/**
 * Home feeds, posts and interactions with them. Buttons for likes, favourites and follows call `toggleMark.ts` instead,
 * which also requires a login and handles refusals.
 */
export const homeApi = {
  getFeed: (query: FeedQuery) => http.get<FeedPage>('/open/home/index', query),

  getRandomAvatars: (count: number, options?: RequestOptions) =>
    http.get<string[]>('/open/home/random-avatars', { count }, options),

  getQuestions: (p: number) => http.get<FeedPage>('/open/home/wenda', { p }),

  /** Posts by users whom the user follows. */
  getFollowed: (p: number, pageSize: number, userid: Id) =>
    http.get<FollowedPage>('/open/home/follow/list', { p, pageSize, userid }),

  getDetail: (lordid: Id, isPreview?: boolean, options?: RequestOptions) =>
    http.get<PostDetail>('/open/home/detail', { lordid, preview: isPreview ? 1 : 0 }, options),

  /** Newest first, after the thread of the comment `first`. */
  getComments: (lordid: Id, page: number, pageSize: number, first?: Id) =>
    http.get<CommentPage>('/open/interaction/review/list', { lordid, p: page, pageSize, first }),

  sendComment: (lordid: Id, content: string, parentid?: Id, location?: string) =>
    http.post<{ id: number }>('/open/interaction/review/add', { lordid, content, parentid, location }),

  like: (lordid: Id, state: 0 | 1 = 1) =>
    http.post<null>('/open/interaction/like', { lordid, state }, { dedupe: true }),

  /** `typeid`: one of `ContentType`. */
  collect: (lordid: Id, typeid?: number, state: 0 | 1 = 1, options?: RequestOptions) =>
    http.post<null>(
      '/open/interaction/collect',
      { lordid, state, typeid: typeid || undefined },
      { dedupe: true, ...options },
    ),

  likeComment: (reviewid: Id) =>
    http.post<null>('/open/interaction/review/like', { reviewid }, { dedupe: true }),

  follow: (usero: Id) => http.post<null>('/open/interaction/follow/add', { usero }, { dedupe: true }),

  unfollow: (usero: Id) => http.post<null>('/open/interaction/follow/cancel', { usero }, { dedupe: true }),
}
