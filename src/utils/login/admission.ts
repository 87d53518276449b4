import { auth } from '@/utils/auth'
import { offlineTickets } from '@/utils/tickets/ticketStore'

const TICKET_PAGES = ['/pages/mine/piaojia', '/pages/mine/piaojiainfo']

/**
 * Whether opening a page requires a login; `path` has no query. Ticket pages open without one if tickets are stored.
 */
export function needsLogin(path: string): boolean {
  if (!auth.isAuthRequired(path) || auth.isLoggedIn()) return false
  return !TICKET_PAGES.includes(path) || !offlineTickets().length
}
