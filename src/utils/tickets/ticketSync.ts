import { ticketApi, type TicketRecord } from '@/api/ticket'
import * as events from '@/platform/events'
import * as storage from '@/platform/storage'
import { logger } from '@/utils/logger'
import { hasOwnerLoggedOut } from '@/utils/login/accountSwitch'
import { isLoggedIn, localDataOwner } from '@/utils/login/session'
import { networkState } from '@/utils/offline/networkState'
import { quietly } from '@/utils/request'
import { storedTickets, ticketsKey } from './ticketStore'
import { readTicket } from './readTicket'
import { inOrderOfUse, type Ticket } from './ticket'

// What becomes of the tickets that this phone keeps. Apart from them, since every start looks whether there are any.

const MAX = 60

/** So many of the next ones are renewed: as many as the server gives at a time. */
const NEXT = 20

/** News come in groups: who organises something hears of each guest. */
const NEWS_MS = 1000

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

export function removeTicket(id: string): void {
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
  save(inOrderOfUse(all).slice(0, MAX))
}

function save(tickets: Ticket[]): void {
  if (localDataOwner() && !hasOwnerLoggedOut()) storage.setWithFallback(ticketsKey(), tickets) // not for a late reply after the logout
}

/**
 * Keeps the user's next tickets as they stand now, for an entrance without a network. Never rejects: what is lost comes
 * when the network is back.
 */
export async function fetchTickets(): Promise<void> {
  if (!isLoggedIn()) return

  const ask = () => ticketApi.getTickets({ page: 1, pageSize: NEXT }, { silent: true, background: true })
  try {
    await loadTickets(async () => (await quietly(ask)).data.list)
  } catch (error) {
    logger.warn('[tickets] 未能预先加载票券', error)
  }
}

/** From now on the phone hears what becomes of the tickets, such as that an activity has moved. */
export function startTicketSync(): void {
  let soon: ReturnType<typeof setTimeout> | undefined
  const renew = (): void => {
    clearTimeout(soon)
    soon = setTimeout(fetchTickets, NEWS_MS)
  }
  events.on('bz:order-changed', renew)
  networkState.subscribeReconnect(renew)
  renew()
}
