import { momentOf } from '#shared/date'
import { TICKET_STATE } from '#shared/states'
import { reactiveNow } from '@/utils/reactiveNow'

/** A ticket as the app stores and shows it. */
export interface Ticket {
  id: string
  title: string
  coverImage: string
  startTime: string
  endTime: string
  /** `startTime` and `endTime` in epoch ms. Tickets stored by earlier app versions lack the optional fields. */
  startAt?: number | null
  endAt?: number | null
  /** Refundable after the deadline: see `canRefundLate`. */
  isMoved?: boolean
  isPaid?: boolean
  address: string
  category: string
  status: number
  statusText: string
  /** For an exhibition. */
  isPass?: boolean
  /** Admits once on each day. `usedUntil`: end of the day of its latest check-in, in epoch ms. */
  isDaily?: boolean
  usedUntil?: number | null
  /** The event was deleted or, with `isCancelled`, only the ticket or the event was cancelled. */
  isGone: boolean
  isCancelled?: boolean
  /** Name of the guest. */
  holder: string
}

/** "" is a status that this app version doesn't know. */
export type TicketState = 'open' | 'used' | 'refunded' | 'expired' | 'gone' | ''

const TICKET_STATES: Record<number, TicketState | undefined> = {
  [TICKET_STATE.open]: 'open',
  [TICKET_STATE.used]: 'used',
  [TICKET_STATE.refunded]: 'refunded',
}

/** Used and refunded tickets don't expire. An offline copy of a daily ticket is open again on the next day. */
export function ticketState(ticket: Ticket): TicketState {
  const { isGone, isPass, usedUntil, status, startTime, endTime, startAt, endAt } = ticket
  if (isGone) return 'gone'
  const isOver = momentOf(endAt ?? startAt, endTime || startTime) < reactiveNow()
  const admitsAgain = usedUntil && usedUntil <= reactiveNow() && (isPass || !isOver)
  const state = admitsAgain && status === TICKET_STATE.used ? 'open' : (TICKET_STATES[status] ?? '')
  return isOver && state !== 'used' && state !== 'refunded' ? 'expired' : state
}

/** A daily ticket that was used, and admits its holder again on a later day. */
export const isValidLater = ({ usedUntil, endAt }: Ticket): boolean =>
  Boolean(usedUntil && usedUntil < (endAt ?? 0))

export const isOpen = (ticket: Ticket): boolean => ticketState(ticket) === 'open'

/** Sorts tickets like the server: usable ones first, soonest on top; then the others, latest on top. */
export function sortTickets(tickets: Ticket[]): Ticket[] {
  const open = tickets.filter(isOpen)
  const spent = tickets.filter((ticket) => !open.includes(ticket))
  const start = ({ startAt, startTime }: Ticket): number => momentOf(startAt, startTime) || 0
  const byStart = (a: Ticket, b: Ticket): number => start(a) - start(b)
  return [...open.sort(byStart), ...spent.sort((a, b) => byStart(b, a))]
}

/**
 * Whether a ticket is refundable even after the deadline, because the activity's time or place has changed, or its
 * organiser has deleted their account. In the latter case also after the end, since nobody could check the guest in.
 */
export const canRefundLate = ({ isMoved, status, usedUntil }: Ticket): boolean =>
  Boolean(isMoved) && status === TICKET_STATE.open && !usedUntil

export const asRefunded = (ticket: Ticket): Ticket => ({ ...ticket, status: TICKET_STATE.refunded })
