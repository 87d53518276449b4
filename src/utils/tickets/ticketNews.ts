import { ticketApi, type TicketRecord } from '@/api/ticket'
import * as storage from '@/platform/storage'
import { logger } from '@/utils/logger'
import { keptUser } from '@/utils/login/session'
import { storedTickets, ticketsKey } from './keptTickets'
import { inOrderOfUse, readTicket, type Ticket } from './ticket'

// What becomes of the tickets that this phone keeps. Apart from them, since every start looks whether there are any.

const MOST = 60

export const TICKETS_PER_PAGE = 10

/** What the user has made of his tickets in this run of the app: null for one that he took out of the wallet. */
const changes: { id: string; ticket: Ticket | null }[] = []

/** Asks the server for tickets and keeps them. An answer doesn't know what has become of them since it was asked for. */
export async function loadTickets(ask: () => Promise<TicketRecord[]>): Promise<Ticket[]> {
  const known = changes.length
  const asked = (await ask()).map(readTicket)
  const since = new Map(changes.slice(known).map(({ id, ticket }) => [id, ticket]))
  const tickets = asked.flatMap((ticket) => (since.has(ticket.id) ? (since.get(ticket.id) ?? []) : ticket))
  keep(tickets)
  return tickets
}

export function changeTicket(ticket: Ticket): void {
  changes.push({ id: ticket.id, ticket })
  keep([ticket])
}

export function forgetTicket(id: string): void {
  changes.push({ id, ticket: null })
  save(storedTickets().filter((ticket) => ticket.id !== id))
}

/** In the place of what was known of them: of several for one activity, each keeps its own. */
function keep(tickets: Ticket[]): void {
  const ids = new Set(tickets.map(({ id }) => id))
  const known = storedTickets()
  const place = known.findIndex(({ id }) => ids.has(id))
  const all = known.filter(({ id }) => !ids.has(id))
  all.splice(place < 0 ? all.length : place, 0, ...tickets)
  save(inOrderOfUse(all).slice(0, MOST))
}

function save(tickets: Ticket[]): void {
  if (keptUser()) storage.keep(ticketsKey(), tickets) // not for a late reply after the logout
}

/** For who has just signed up, and may next look at the tickets in a queue. Never rejects. */
export async function fetchNewTickets(): Promise<void> {
  try {
    const query = { page: 1, pageSize: TICKETS_PER_PAGE }
    await loadTickets(async () => (await ticketApi.getTickets(query, { silent: true })).data.list)
  } catch (error) {
    logger.warn('[tickets] 未能预先加载票券', error)
  }
}
