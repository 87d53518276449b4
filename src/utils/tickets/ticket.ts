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
  /** The ticket can be returned after the usual deadline: see `canRefundLate`. */
  isMoved?: boolean
  isPaid?: boolean
  address: string
  category: string
  status: number
  statusText: string
  /** For an exhibition. */
  isPass?: boolean
  /** The event lasts for several days, and the ticket admits once on each of them. */
  isDaily?: boolean
  /** Until when the latest check-in counts, in epoch ms. Before the event's end, the ticket admits again. */
  usedUntil?: number | null
  /** The event was deleted or, with `isCancelled`, only the ticket isn't valid. */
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

const isOver = ({ startTime, endTime, startAt, endAt }: Ticket): boolean =>
  momentOf(endAt ?? startAt, endTime || startTime) < reactiveNow()

/** Used and refunded tickets don't expire. An offline copy of a used ticket is open again on the next day. */
export function ticketState(ticket: Ticket): TicketState {
  const { isGone, usedUntil, status } = ticket
  if (isGone) return 'gone'
  const state = TICKET_STATES[status] ?? ''
  if (isOver(ticket)) return state === 'used' || state === 'refunded' ? state : 'expired'
  return state === 'used' && usedUntil && usedUntil <= reactiveNow() ? 'open' : state
}

/** A used ticket that admits its holder again on a later day. */
export const isValidLater = ({ usedUntil, endAt }: Ticket): boolean =>
  Boolean(usedUntil && usedUntil < (endAt ?? 0))

export const isOpen = (ticket: Ticket): boolean => ticketState(ticket) === 'open'

/** A valid ticket for an event that isn't over, also when it was used. */
export const isUsable = (ticket: Ticket): boolean =>
  ['open', 'used'].includes(ticketState(ticket)) && !isOver(ticket)

/** Sorts tickets like the server: usable ones first, soonest on top; then the others, latest on top. */
export function sortTickets(tickets: Ticket[]): Ticket[] {
  const usable = tickets.filter(isUsable)
  const spent = tickets.filter((ticket) => !usable.includes(ticket))
  const start = ({ startAt, startTime }: Ticket): number => momentOf(startAt, startTime) || 0
  const byStart = (a: Ticket, b: Ticket): number => start(a) - start(b)
  return [...usable.sort(byStart), ...spent.sort((a, b) => byStart(b, a))]
}

/**
 * Whether a ticket can be returned after the usual deadline, for example since its event was moved or cancelled, or since
 * the organiser has blocked its holder.
 */
export const canRefundLate = ({ isMoved, status, usedUntil }: Ticket): boolean =>
  Boolean(isMoved) && status === TICKET_STATE.open && !usedUntil

export const asRefunded = (ticket: Ticket): Ticket => ({ ...ticket, status: TICKET_STATE.refunded })
