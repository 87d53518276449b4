import { ticketApi, type TicketRecord } from '@/api/ticket'
import * as events from '@/platform/events'
import * as storage from '@/platform/storage'
import { logger } from '@/utils/logger'
import { hasOwnerLoggedOut } from '@/utils/login/accountSwitch'
import { isLoggedIn, localDataOwner } from '@/utils/login/session'
import { networkState } from '@/utils/offline/networkState'
import { quietly } from '@/utils/request'
import { coalesced } from '@/utils/request/coalesced'
import { storedTickets, ticketsKey } from './ticketStore'
import { toTicket } from './toTicket'
import { isUsable, sortTickets, type Ticket } from './ticket'

// Keeps the offline tickets up to date. Loaded after the app's start, unlike `ticketStore`.

const MAX_TICKETS = 60

/** The server's maximum page size. */
const REFRESH_PAGE_SIZE = 20

/** Throttle: an organiser gets an event for each sign-up. */
const THROTTLE_MS = 1000

export const TICKETS_PER_PAGE = 10

/** The user's changes since the app's start; null for a removed ticket. */
const changes: { id: string; ticket: Ticket | null }[] = []

/** Loads and stores tickets. Changes that were made during the request win over its reply. */
export async function loadTickets(request: () => Promise<TicketRecord[]>): Promise<Ticket[]> {
  const changeCount = changes.length
  const received = (await request()).map(toTicket)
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

/** Adds or replaces tickets. Replaced ones keep their place, and so the order of those for the same activity. */
function mergeTickets(tickets: Ticket[]): void {
  const ids = new Set(tickets.map(({ id }) => id))
  const stored = storedTickets()
  const position = stored.findIndex(({ id }) => ids.has(id))
  const all = stored.filter(({ id }) => !ids.has(id))
  all.splice(position < 0 ? all.length : position, 0, ...tickets)
  saveTickets(sortTickets(all).slice(0, MAX_TICKETS))
}

function saveTickets(tickets: Ticket[]): void {
  // After a logout, a late reply must not be stored.
  if (localDataOwner() && !hasOwnerLoggedOut()) storage.setWithFallback(ticketsKey(), tickets)
}

/** Refreshes the offline copies of the next tickets. Never rejects: the next reconnect tries again. */
export async function fetchTickets(): Promise<void> {
  if (!isLoggedIn()) return

  try {
    await loadTickets(loadOpenTickets)
  } catch (error) {
    logger.warn('[tickets] 未能预先加载票券', error)
  }
}

/** All usable tickets, up to what is stored: one booking may fill a page, with another event's tickets behind it. */
async function loadOpenTickets(): Promise<TicketRecord[]> {
  const tickets: TicketRecord[] = []
  for (let page = 1; tickets.length < MAX_TICKETS; page++) {
    const query = { page, pageSize: REFRESH_PAGE_SIZE }
    const { data } = await quietly(() => ticketApi.getTickets(query, { silent: true, background: true }))
    tickets.push(...data.list)
    const last = data.list.at(-1)
    if (!data.hasMore || !last || !isUsable(toTicket(last))) break // usable ones come first
  }
  return tickets
}

/** Refreshes the tickets now, after a reconnect, and after news, such as that an activity was moved. */
export function startTicketSync(): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const fetchOnce = coalesced(fetchTickets)
  const refresh = (): void => {
    timer ??= setTimeout(() => {
      timer = undefined
      void fetchOnce()
    }, THROTTLE_MS)
  }
  events.on('bz:order-changed', refresh)
  networkState.subscribeReconnect(refresh)
  refresh()
}
