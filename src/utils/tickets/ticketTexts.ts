import { reactiveNow } from '@/utils/reactiveNow'
import { periodTime } from '#shared/activityTime'
import { toTimestamp } from '#shared/date'
import { daysText } from '#shared/exhibitionDays'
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

/** The word for the ticket's event, in texts to its holder. */
export const eventName = ({ isPass }: Ticket): string => (isPass ? '展会' : '活动')

/** "周六 03.08 09:00-17:30"; an end on another day includes its date. An exhibition has no times: "3月8日-10日". */
export function ticketTime({ isPass, startTime, endTime }: Ticket): string {
  // Without a day: the state of the ticket already tells whether the exhibition is over.
  const thisYear = new Date(reactiveNow()).getFullYear().toString()
  if (isPass) return daysText(startTime.slice(0, 10), endTime.slice(0, 10), thisYear) || '--'
  const end = isNaN(toTimestamp(endTime)) ? '' : endTime
  return periodTime(startTime, end, '-') || '--'
}
