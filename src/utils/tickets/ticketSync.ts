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

const MAX_TICKETS = 60

/** So many of the next ones are renewed: as many as the server gives at a time. */
const REFRESH_PAGE_SIZE = 20

/** News come in groups: who organises something hears of each guest. */
const DEBOUNCE_MS = 1000

export const TICKETS_PER_PAGE = 10

/** What the user has made of his tickets in this run of the app: null for one that he took out of the wallet. */
const changes: { id: string; ticket: Ticket | null }[] = []

/** Asks the server for tickets and keeps them. An answer doesn't know what has become of them since it was asked for. */
export async function loadTickets(request: () => Promise<TicketRecord[]>): Promise<Ticket[]> {
  const changeCount = changes.length
  const received = (await request()).map(readTicket)
  const changedSince = new Map(changes.slice(changeCount).map(({ id, ticket }) => [id, ticket]))
  const tickets = received.flatMap((ticket) =>
    changedSince.has(ticket.id) ? (changedSince.get(ticket.id) ?? []) : ticket,
  )
  mergeTickets(tickets)
  return tickets
}

export function changeTicket(ticket: Ticket): void {
  changes.push({ id: ticket.id, ticket })
  mergeTickets([ticket])
}

export function removeTicket(id: string): void {
  changes.push({ id, ticket: null })
  saveTickets(storedTickets().filter((ticket) => ticket.id !== id))
}

/** In the place of what was known of them: of several for one activity, each keeps its own. */
function mergeTickets(tickets: Ticket[]): void {
  const ids = new Set(tickets.map(({ id }) => id))
  const stored = storedTickets()
  const position = stored.findIndex(({ id }) => ids.has(id))
  const all = stored.filter(({ id }) => !ids.has(id))
  all.splice(position < 0 ? all.length : position, 0, ...tickets)
  saveTickets(inOrderOfUse(all).slice(0, MAX_TICKETS))
}

function saveTickets(tickets: Ticket[]): void {
  if (localDataOwner() && !hasOwnerLoggedOut()) storage.setWithFallback(ticketsKey(), tickets) // not for a late reply after the logout
}

/**
 * Keeps the user's next tickets as they stand now, for an entrance without a network. Never rejects: what is lost comes
 * when the network is back.
 */
export async function fetchTickets(): Promise<void> {
  if (!isLoggedIn()) return

  const request = () =>
    ticketApi.getTickets({ page: 1, pageSize: REFRESH_PAGE_SIZE }, { silent: true, background: true })
  try {
    await loadTickets(async () => (await quietly(request)).data.list)
  } catch (error) {
    logger.warn('[tickets] 未能预先加载票券', error)
  }
}

/** From now on the phone hears what becomes of the tickets, such as that an activity has moved. */
export function startTicketSync(): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const refresh = (): void => {
    clearTimeout(timer)
    timer = setTimeout(fetchTickets, DEBOUNCE_MS)
  }
  events.on('bz:order-changed', refresh)
  networkState.subscribeReconnect(refresh)
  refresh()
}
