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
  /** The activity was deleted. */
  isGone: boolean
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

/** Used and refunded tickets don't expire. */
export function ticketState({ isGone, status, startTime, endTime, startAt, endAt }: Ticket): TicketState {
  if (isGone) return 'gone'
  const state = TICKET_STATES[status] ?? ''
  const isOver = momentOf(endAt ?? startAt, endTime || startTime) < reactiveNow()
  return isOver && state !== 'used' && state !== 'refunded' ? 'expired' : state
}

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
export const canRefundLate = ({ isMoved, status }: Ticket): boolean =>
  Boolean(isMoved) && status === TICKET_STATE.open

export const asRefunded = (ticket: Ticket): Ticket => ({ ...ticket, status: TICKET_STATE.refunded })
