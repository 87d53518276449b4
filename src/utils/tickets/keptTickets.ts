import { ticketApi } from '@/api/ticket'
import * as storage from '@/platform/storage'
import { logger } from '@/utils/logger'
import { currentUserId, keptUser } from '@/utils/login/session'
import { TICKETS_PREFIX } from '@/utils/login/userData'
import { readTicket, type Ticket, ticketState } from './ticket'

// The user's tickets on this phone: at an entrance there may be no network. They go when he logs out or somebody else
// logs in. When the login ends by itself, those that are still good can be shown without one.

const MOST = 60

export const TICKETS_PER_PAGE = 10

/** Those for the latest activities come first. */
export function keptTickets(): Ticket[] {
  const tickets = storage.get<Ticket[]>(ownKey()) ?? []
  return currentUserId() ? tickets : tickets.filter((ticket) => ticketState(ticket) === 'open')
}

const ownKey = (): string => TICKETS_PREFIX + keptUser()

export function keepTickets(tickets: Ticket[]): void {
  const ids = new Set(tickets.map(({ id }) => id))
  const all = [...tickets, ...keptTickets().filter(({ id }) => !ids.has(id))]
  save(all.sort((a, b) => b.startTime.localeCompare(a.startTime)).slice(0, MOST))
}

export const forgetTicket = (gone: string): void => save(keptTickets().filter(({ id }) => id !== gone))

function save(tickets: Ticket[]): void {
  if (!keptUser()) return // a late reply after the logout
  try {
    storage.set(ownKey(), tickets)
  } catch (error) {
    logger.warn('[tickets] 票券未能保存到本机', error)
  }
}

/** For who has just signed up, and may next look at the tickets in a queue. Never rejects. */
export async function fetchNewTickets(): Promise<void> {
  try {
    const { data } = await ticketApi.getTickets({ page: 1, pageSize: TICKETS_PER_PAGE }, { silent: true })
    keepTickets(data.list.map(readTicket))
  } catch (error) {
    logger.warn('[tickets] 未能预先加载票券', error)
  }
}
