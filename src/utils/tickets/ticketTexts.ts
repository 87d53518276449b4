import { periodTime } from '#shared/activityTime'
import { toTimestamp } from '#shared/date'
import { type Ticket, type TicketState, ticketState } from './ticket'

export const TICKET_LABELS: Record<TicketState, string> = {
  open: '待验票',
  used: '已验票',
  refunded: '已退款',
  expired: '已过期',
  gone: '已失效',
  '': '--',
}

export const ticketLabel = (ticket: Ticket): string => {
  const state = ticketState(ticket)
  return (state === '' && ticket.statusText) || TICKET_LABELS[state]
}

/** "周六 03.08 09:00-17:30"; an end on another day includes its date. */
export function ticketTime({ startTime, endTime }: Ticket): string {
  const end = isNaN(toTimestamp(endTime)) ? '' : endTime
  return periodTime(startTime, end, '-') || '--'
}
