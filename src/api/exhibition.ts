import type { BoothForm, TicketVisitor } from '#shared/booking'
import { http, type RequestOptions } from '@/utils/request'
import type { Exhibition, Id, Review, ReviewPage, ReviewQuery, Visibility } from './records'

export interface ExhibitionDetail extends Visibility {
  lordid: number
  title: string
  title2: string
  /** HTML. */
  content: string
  imgs: string
  statusid: number
  addcode: number
  author: {
    userid: number
    nickname: string
    avatar: string
    /** Profession. The city is in `location`. */
    usertitle: string
    location: string
  }
  /** Number of likes; `keepnum` and `lick` are the number of followers. */
  laud: number
  keepnum: number
  lick?: number
  /** Number of users who say that they have been there. */
  goend: number
  isLike: boolean
  isCollect: boolean
  isGoend: boolean
  isFollow: boolean
  authorFollowsMe: boolean
  whocanzhuan: number
  locationName: string
  locationAdd: string
  locationLat: number | null
  locationLng: number | null
  reviews: Review[]
  reviewCount: number
  avgScore: number
  show: ExhibitionFacts
}

/** Details from the organiser's form. */
export interface ExhibitionFacts {
  showtime: string
  /** End of the last day, in epoch ms. */
  endAt?: number | null
  city: string
  area1: string
  area2: string
  period: string
  listener: string
  showarea: string
  partner: string
  showname: string
  goodprice: string
  badprice: string
  zhubancompany: string
  zuzhancompany: string
  addr: string
  feemenpiao: string
}

/** "/open/exhibition" */
export const exhibitionApi = {
  getDetail: (id: Id, isPreview?: boolean, options?: RequestOptions) =>
    http.get<ExhibitionDetail>('/open/exhibition/detail', { id, preview: isPreview ? 1 : 0 }, options),

  getRecommend: (excludeId: Id) => http.get<Exhibition[]>('/open/exhibition/recommend', { excludeId }),

  getReviews: (id: Id, { page, pageSize, filter }: ReviewQuery = {}) =>
    http.get<ReviewPage>('/open/exhibition/reviews', {
      id,
      page: page || 1,
      pageSize: pageSize || 10,
      filter: filter || 'all',
    }),

  markVisited: (lordid: Id, state: 0 | 1) =>
    http.post<{ goend?: number } | null>('/open/interaction/go', { lordid, state }),

  /** `showtime`: the dates that the user has seen. The server refuses the booking if they have changed. */
  bookTicket: (lordid: Id, visitors: TicketVisitor[], showtime: string, clientId: string) =>
    http.post<null>('/open/exhibition/book/ticket', {
      lordid,
      visitors: JSON.stringify(visitors),
      showtime,
      clientId,
    }),

  bookBooth: (lordid: Id, form: BoothForm, showtime: string, clientId: string) =>
    http.post<null>('/open/exhibition/book/booth', { lordid, ...form, showtime, clientId }),

  /** Whether the booking with this `clientId` has reached the server. */
  hasBooked: async (kind: 'ticket' | 'booth', clientId: string) =>
    (await http.get<boolean>(`/open/exhibition/book/${kind}`, { clientId }, { silent: true })).data,
}
