/** The records that replies of several endpoint families share, field by field as the server sends them. */

export type Id = number | string

/** One page of a list. */
export interface Page<T> {
  list: T[]
  total: number
  page: number
  totalPages: number
  hasMore: boolean
}

/** What a kind of content is, in the field `typeid`. */
export { KIND as ContentType } from '#shared/kinds'

export interface User {
  userId: number
  nickname: string
  avatar: string
  /** Profession. Like the place, it is missing when the user hides it. */
  title?: string
  province?: string
  city?: string
  /** The viewer follows the user. */
  isFollowing: boolean
  /** The user follows the viewer. */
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
  /** Paths joined by ";". */
  imgs: string
  cover: string
  /** The author's picture, name and id. */
  imgurl: string
  nickname: string
  addcode: number
  /** Numbers of likes, comments and collects. */
  laud: number
  talk: number
  keepnum: number
  addtime: string
  /** Of a video, as "00:24". */
  duration?: string
  istop: number
  /** Of the first picture, where the server knows it. */
  width?: number | null
  height?: number | null
}

/** Who may see a post, and the ids that the choice names, joined by ",". */
export interface Visibility {
  /** One of `SEEN_BY`. */
  datapower: number
  useryes: string
  userno: string
}

export interface PostDetail extends Post, Visibility {
  /** 0 draft, 5 public, 6 offline. */
  statusid?: number
  /** For its author: names what is stored. */
  version?: string
  /** HTML. */
  content: string
  isdianzan: boolean
  isshoucang: boolean
  /** The viewer follows the author. */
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
  /** One of `OPEN_TO`, like the next. */
  whocanping: number
  whocanzhuan: number
  allowdownload: number
  /** The exhibition that the post belongs to. */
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
  /** Views. */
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
  /** As people say it: "3.2km"; empty without the viewer's position. */
  distance?: string
  intro: string
  participantAvatars: string[]
  /** Category, from wide to narrow. */
  typename1: string
  typename2: string
  statusid: number
}

/** A group tour or a visa service. */
export interface Product {
  id: number
  /** 1 group tour, 2 visa service. */
  typeid: number
  type: 'group' | 'visa'
  name: string
  imgs: string
  cover: string
  fee: number
  sales: number
  yishou: number
}

export interface Activity {
  id: number
  title: string
  startTime: string
  endTime: string
  /** The moments that both stand for at its place. */
  startAt?: number | null
  endAt?: number | null
  showTime: string
  tags: string[]
  categoryName: string
  /** As people say it: "3.2km"; empty without the viewer's position. */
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
  /** Of some who have signed up. */
  joinedAvatars: string[]
  joinedCount: number
  /** 0: as many as come. */
  maxPeople: number
}

export interface Topic {
  talkid: number
  talkname: string
  title: string
  urlimg: string
  info: string
  /** Its place, where a ranking was asked for. */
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
  /** The viewer likes it. */
  dianzan: boolean
  adddate: string
  location: string
  imgs: string
  /** Whom a reply answers. */
  baid: number
  toname: string
  /** Of a comment, none of a reply. */
  childlist?: Comment[]
}

/** A buyer's or visitor's verdict. */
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

/** Beside the rows of one filter, the numbers of all filters. */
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
