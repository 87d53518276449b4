import { momentOf } from '#shared/date'
import { TICKET_STATE } from '#shared/states'
import { reactiveNow } from '@/utils/reactiveNow'

/** A ticket as the app keeps and shows it. */
export interface Ticket {
  id: string
  title: string
  coverImage: string
  startTime: string
  endTime: string
  /** The moments that both stand for at its place. Missing, like the next, in one that an earlier version has kept. */
  startAt?: number | null
  endAt?: number | null
  isMoved?: boolean
  isPaid?: boolean
  address: string
  category: string
  status: number
  statusText: string
  isGone: boolean
  /** Whom it lets in. */
  holder: string
}

/** What a ticket is good for. "" stands for a status that this version doesn't know. */
export type TicketState = 'open' | 'used' | 'refunded' | 'expired' | 'gone' | ''

const STATES: Record<number, TicketState | undefined> = {
  [TICKET_STATE.open]: 'open',
  [TICKET_STATE.used]: 'used',
  [TICKET_STATE.refunded]: 'refunded',
}

/** One that was used or given back doesn't expire. */
export function ticketState({ isGone, status, startTime, endTime, startAt, endAt }: Ticket): TicketState {
  if (isGone) return 'gone'
  const state = STATES[status] ?? ''
  const isOver = momentOf(endAt ?? startAt, endTime || startTime) < reactiveNow()
  return isOver && state !== 'used' && state !== 'refunded' ? 'expired' : state
}

export const isOpen = (ticket: Ticket): boolean => ticketState(ticket) === 'open'

/** As the server lists them: first those that let their holders in, the next one on top; then the others, the latest on top. */
export function inOrderOfUse(tickets: Ticket[]): Ticket[] {
  const open = tickets.filter(isOpen)
  const spent = tickets.filter((ticket) => !open.includes(ticket))
  const start = ({ startAt, startTime }: Ticket): number => momentOf(startAt, startTime) || 0
  const byStart = (a: Ticket, b: Ticket): number => start(a) - start(b)
  return [...open.sort(byStart), ...spent.sort((a, b) => byStart(b, a))]
}

/** The server says of which: whose organiser has gone gives it back also after its end, as nobody has let him in. */
export const canReturnLate = ({ isMoved, status }: Ticket): boolean =>
  Boolean(isMoved) && status === TICKET_STATE.open

export const refunded = (ticket: Ticket): Ticket => ({ ...ticket, status: TICKET_STATE.refunded })
