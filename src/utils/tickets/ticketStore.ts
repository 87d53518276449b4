import * as storage from '@/platform/storage'
import { currentUserId, localDataOwner } from '@/utils/login/session'
import { TICKETS_PREFIX } from '@/utils/login/userData'
import { inOrderOfUse, isOpen, type Ticket } from './ticket'

// The user's tickets on this phone: at an entrance there may be no network. They go when he logs out or somebody else
// logs in. When the login ends by itself, those that are still good can be shown without one.

export function offlineTickets(): Ticket[] {
  const tickets = inOrderOfUse(storedTickets())
  return currentUserId() ? tickets : tickets.filter(isOpen)
}

export const storedTickets = (): Ticket[] => storage.get<Ticket[]>(ticketsKey()) ?? []
export const ticketsKey = (): string => TICKETS_PREFIX + localDataOwner()
