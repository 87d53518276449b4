import * as storage from '@/platform/storage'
import { currentUserId, localDataOwner } from '@/utils/login/session'
import { TICKETS_PREFIX } from '@/utils/login/userData'
import { sortTickets, isOpen, type Ticket } from './ticket'

// Offline copies of the user's tickets, since an entrance may have no network. A logout or another user's login
// deletes them. After an expired session, usable tickets can still be shown.

export function offlineTickets(): Ticket[] {
  const tickets = sortTickets(storedTickets())
  return currentUserId() ? tickets : tickets.filter(isOpen)
}

export const storedTickets = (): Ticket[] => storage.get<Ticket[]>(ticketsKey()) ?? []
export const ticketsKey = (): string => TICKETS_PREFIX + localDataOwner()
