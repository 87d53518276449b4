/** Records in replies of several API families, with the server's field names. */

export type Id = number | string

export interface Page<T> {
  list: T[]
  total: number
  page: number
  totalPages: number
  hasMore: boolean
}

/** Kinds of content: the `typeid` of a `Post`. */
export { KIND as ContentType } from '#shared/kinds'

export interface User {
  userId: number
  nickname: string
  avatar: string
  /** Profession. Empty if hidden, as are province and city. */
  title?: string
  province?: string
  city?: string
  /** Whether the viewer follows the user. */
  isFollowing: boolean
  /** Whether the user follows the viewer. */
  isFollowed: boolean
  isMutual: boolean
  isFriend: boolean
  followed: boolean
  addtime: string
}

export interface Post {
  lordid: number
  typeid: number
  title: string
  /** URLs joined by ";". */
  imgs: string
  cover: string
  /** The author's avatar, name and id. */
  imgurl: string
  nickname: string
  addcode: number
  /** Numbers of likes, comments and favourites. */
  laud: number
  talk: number
  keepnum: number
  addtime: string
  /** Duration of a video: "00:24". */
  duration?: string
  istop: number
  /** Size of the first image, if known. */
  width?: number | null
  height?: number | null
}

export interface Visibility {
  /** One of `VISIBILITY`. `useryes` has the user ids for `some`, `userno` those for `allBut`, joined by ",". */
  datapower: number
  useryes: string
  userno: string
}

export interface PostDetail extends Post, Visibility {
  /** One of `POST_STATE`. */
  statusid?: number
  /** For the author: id of the stored version. */
  version?: string
  /** HTML. */
  content: string
  isdianzan: boolean
  isshoucang: boolean
  /** Whether the viewer follows the author. */
  guanzhuta: boolean
  authorFollowsMe: boolean
  addname: string
  addimg: string
  authortitle: string
  authorcity: string
  adddate: string
  location: string
  locationName: string
  locationAdd: string
  locationLat: number | null
  locationLng: number | null
  /** `whocanping` and `whocanzhuan`: one of `INTERACTION_RIGHT`. */
  whocanping: number
  whocanzhuan: number
  allowdownload: number
  /** Linked exhibition. */
  tiplordid?: number
  tipname?: string
  tipimg?: string
  tipdesc?: string
  author: { userid: number; nickname: string; avatar: string; usertitle: string; location: string }
  videos?: string
  videoWidth?: number
  videoHeight?: number
  shareNum?: number
  tags?: string
}

export interface Exhibition {
  id: number
  lordid: number
  typeid: number
  name: string
  title: string
  title2: string
  coverImage: string
  imgs: string
  followCount: number
  /** The same as `followCount`. */
  lick: number
  showTime: string
  showtime: string
  stime: string
  etime: string
  startDate: string
  endDate: string
  location: string
  addr: string
  cityName: string
  /** "3.2km"; empty without the viewer's location. */
  distance?: string
  intro: string
  participantAvatars: string[]
  /** Industry and its subcategory. */
  typename1: string
  typename2: string
  statusid: number
}

/** A group tour or a visa service. */
export interface Product {
  id: number
  /** One of `PRODUCT_TYPE`. */
  typeid: number
  type: 'group' | 'visa'
  name: string
  imgs: string
  cover: string
  fee: number
  sales: number
  /** The same as `sales`. */
  yishou: number
}

export interface Activity {
  id: number
  title: string
  startTime: string
  endTime: string
  /** `startTime` and `endTime` in epoch ms. */
  startAt?: number | null
  endAt?: number | null
  showTime: string
  tags: string[]
  categoryName: string
  /** "3.2km"; empty without the viewer's location. */
  distance: string
  location: string
  locationName: string
  locationLat: number | null
  locationLng: number | null
  coverImage: string
  imgs: string
  authorName: string
  authorAvatar: string
  statusId: number
  canSignUp: boolean
  wishAvatars: string[]
  wishCount: number
  /** Some of the registered users. */
  joinedAvatars: string[]
  joinedCount: number
  /** 0: unlimited. */
  maxPeople: number
}

export interface Topic {
  talkid: number
  talkname: string
  title: string
  urlimg: string
  info: string
  rank?: number
  heat: number
  thumbs: string[]
  avatars: string[]
  watchCount: number
}

export interface Comment {
  reviewid: number
  addcode: number
  addname: string
  imgurl: string
  content: string
  laud: number
  /** Whether the viewer likes the comment. */
  dianzan: boolean
  adddate: string
  location: string
  imgs: string
  /** The top-level comment of a reply, and the user whom it answers. */
  baid: number
  toname: string
  /** The newest replies to a top-level comment, and the number of all. */
  childlist?: Comment[]
  childcount?: number
}

export interface Review {
  reviewid: number
  addname: string
  addcode: number
  avatar: string
  /** 1 to 5. */
  score: number
  content: string
  imgs: string
  addtime: string
  addr: string
}

export type ReviewFilter = 'all' | 'img' | 'recommend' | 'yiban' | 'not'

/** Reviews that match a filter. The average and the counts include all reviews. */
export interface ReviewPage extends Page<Review> {
  avgScore: number
  imgCount: number
  recommendCount: number
  yibanCount: number
  notCount: number
}

export interface ReviewQuery {
  page?: number
  pageSize?: number
  filter?: ReviewFilter
}
