import { http, type RequestOptions } from '@/utils/request'
import { postOnce } from '@/utils/request/idempotency'
import { msSince } from '@/utils/msSince'
import { MINUTE_MS } from '#shared/durations'
import type { Id, Page } from './records'

/** A ticket for an activity or an exhibition. Lists have `startTime` and `endTime`, the detail reply `activityTime`. */
export interface TicketRecord {
  /** 15 digits, not guessable. */
  id: string
  title?: string
  coverImage?: string
  startTime?: string
  endTime?: string
  /** `startTime` and `endTime` in epoch ms. */
  startAt?: number | null
  endAt?: number | null
  /** "2026-03-05 09:00 ~ 2026-03-05 17:30" */
  activityTime?: string
  address?: string
  /** Activity type. */
  category?: string
  /** One of `TICKET_STATE`. */
  status?: number | string
  /** Name of a status that the app doesn't know. */
  statusText?: string
  /** For an exhibition. */
  isPass?: boolean
  /** Admits once on each day. `usedUntil`: end of the day of its latest check-in, in epoch ms. */
  isDaily?: boolean
  usedUntil?: number | null
  /** The event was deleted or, with `cancelled`, only the ticket or the event was cancelled. */
  deleted?: boolean
  cancelled?: boolean
  /**
   * Time or place has changed, or the organiser's account was deleted. Such a ticket is refundable until it is used or
   * the activity is over.
   */
  moved?: boolean
  paid?: boolean
  visitors?: { name?: string }[]
}

/** How long a scan of the same ticket counts as a repetition of the first one. */
const REPETITION_MS = MINUTE_MS

/** When each ticket was first scanned, in epoch ms. */
const firstScans = new Map<Id, number>()

function firstScanOf(id: Id): number {
  if (!(msSince(firstScans.get(id) ?? 0) < REPETITION_MS)) firstScans.set(id, Date.now())
  return firstScans.get(id)!
}

export const ticketApi = {
  /** Pages start at 1. `category`: name of an activity type. */
  getTickets: (query: { page: number; pageSize: number; category?: string }, options?: RequestOptions) =>
    http.get<Page<TicketRecord>>('/open/mine/ticket/list', query, options),

  getTicket: (id: Id, options?: RequestOptions) =>
    http.get<TicketRecord>('/open/mine/ticket/info', { id }, options),

  refund: (id: Id) => http.post<null>('/open/mine/ticket/refund', { id }),

  /** Hides the ticket from the user's list. */
  remove: (id: Id) => http.post<null>('/open/mine/ticket/delete', { id }),

  /**
   * For the organiser at the entrance. Idempotent: after a lost reply, a second scan within a minute succeeds as well.
   * Later it is a new check: a copy of the ticket may have been used at another entrance.
   */
  checkIn: (id: Id, options?: RequestOptions) =>
    postOnce<null>('/open/mine/ticket/checkin', { id }, options, { id, since: firstScanOf(id) }),
}
