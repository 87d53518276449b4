import { ticketApi } from '@/api/ticket'
import * as storage from '@/platform/storage'
import { logger } from '@/utils/logger'
import { readTicket, type Ticket } from './ticket'

// The user's tickets on this phone: at an entrance there may be no network. They go with the login.

const KEY = 'kept_tickets'
const MOST = 60

export const TICKETS_PER_PAGE = 10

/** Those for the latest activities come first. */
export const keptTickets = (): Ticket[] => storage.get<Ticket[]>(KEY) ?? []

export function keepTickets(tickets: Ticket[]): void {
  const ids = new Set(tickets.map(({ id }) => id))
  const all = [...tickets, ...keptTickets().filter(({ id }) => !ids.has(id))]
  save(all.sort((a, b) => b.startTime.localeCompare(a.startTime)).slice(0, MOST))
}

export const forgetTicket = (gone: string): void => save(keptTickets().filter(({ id }) => id !== gone))

function save(tickets: Ticket[]): void {
  try {
    storage.set(KEY, tickets)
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
