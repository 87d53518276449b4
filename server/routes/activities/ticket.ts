import type { Routes } from '../../context'
import { text } from '../../http/input'
import { perMinute } from '../../http/rateLimits'
import { requireUser } from '../../http/login'
import { idempotent } from '../../http/idempotency'
import { MAX_HEAVY_PAGE_SIZE, pagesFrom1 } from '../../http/paging'
import {
  checkInTicket,
  hideTicket,
  isJustCheckedIn,
  listTickets,
  refundTicket,
  ticketDetail,
} from '../../services/orders/tickets'

/** "/open/mine/ticket": the user's tickets, and check-in by the organiser. A ticket's `id` is a random number. */
export const ticketRoutes: Routes = (app, context) => {
  app.get('/open/mine/ticket/list', (request) => {
    const paging = pagesFrom1(request, 10, 'page', MAX_HEAVY_PAGE_SIZE)
    return listTickets(context, requireUser(request), text(request, 'category', 20), paging)
  })
  app.get('/open/mine/ticket/info', (request) =>
    ticketDetail(context, requireUser(request), text(request, 'id')),
  )
  app.post('/open/mine/ticket/refund', (request) =>
    refundTicket(context, requireUser(request), text(request, 'id')),
  )
  app.post('/open/mine/ticket/delete', (request) =>
    hideTicket(context, requireUser(request), text(request, 'id')),
  )
  // Fast enough for a queue at the entrance, too slow for guessing numbers.
  app.post('/open/mine/ticket/checkin', perMinute(120), (request) =>
    idempotent(context, request, () => checkInTicket(context, requireUser(request), text(request, 'id')), {
      isStillValid: () => isJustCheckedIn(context, text(request, 'id')),
    }),
  )
}
