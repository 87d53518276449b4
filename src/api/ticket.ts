import { http, type RequestOptions } from '@/utils/request'
import { postOnce } from '@/utils/request/idempotency'
import type { Id, Page } from './records'

/** One person's place in an activity. The list names its times one by one, the ticket's own page in one text. */
export interface TicketRecord {
  /** Fifteen digits that nobody guesses. */
  id: string
  title?: string
  coverImage?: string
  startTime?: string
  endTime?: string
  /** The moments that both stand for at its place. */
  startAt?: number | null
  endAt?: number | null
  /** "2026-03-05 09:00 ~ 2026-03-05 17:30" */
  activityTime?: string
  address?: string
  /** The type of the activity. */
  category?: string
  /** 1 not yet used, 2 used, 3 given back. */
  status?: number | string
  /** For a status without a name of its own. */
  statusText?: string
  /** The activity is gone. */
  deleted?: boolean
  /** It can be returned until it is used or all is over: its activity has another time or place since, or no organiser. */
  moved?: boolean
  /** Whether the ticket cost money. */
  paid?: boolean
  /** Whom it lets in. */
  visitors?: { name?: string }[]
}

export const ticketApi = {
  /** Pages are counted from 1; `category` is the name of a type of activities. */
  getTickets: (query: { page: number; pageSize: number; category?: string }, options?: RequestOptions) =>
    http.get<Page<TicketRecord>>('/open/mine/ticket/list', query, options),

  getTicket: (id: Id, options?: RequestOptions) =>
    http.get<TicketRecord>('/open/mine/ticket/info', { id }, options),

  refund: (id: Id) => http.post<null>('/open/mine/ticket/refund', { id }),

  /** Takes it out of the wallet and leaves it as it is. */
  remove: (id: Id) => http.post<null>('/open/mine/ticket/delete', { id }),

  /** For the organiser, at the entrance. Scanned again after a lost reply, it lets the same guest in. */
  checkIn: (id: Id, options?: RequestOptions) => postOnce<null>('/open/mine/ticket/checkin', { id }, options),
}
