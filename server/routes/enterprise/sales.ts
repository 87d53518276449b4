/*
 * Gives a seller the orders, bookings and activity sign-ups received, answers refund requests, and
 * hides finished entries from the seller's lists. Reads go straight to the sold services in pages
 * of 10. The refund answers also pass through `idempotent`, because a client may send them twice.
 * The paired routes are built from small tables that map a path to its step or service.
 */
import type { Routes } from '../../context'
import { id, text, integer } from '../../http/input'
import { requireUser } from '../../http/login'
import { idempotent } from '../../http/idempotency'
import { pagesFrom1 } from '../../http/paging'
import {
  aftersaleOrders,
  answerRefund,
  hideAftersale,
  hideSoldOrder,
  soldBookings,
  soldOrders,
  soldSignUps,
} from '../../services/orders/sold'
import { isTransitionDone } from '../../services/orders/transitions'

/** "/open/qiyehao/orders": the seller's orders and refund requests. */
export const saleRoutes: Routes = (app, context) => {
  app.get('/open/qiyehao/orders/sold', (request) =>
    soldOrders(
      context,
      requireUser(request),
      integer(request, 'typeId', 0, 0, 2),
      text(request, 'status', 10),
      pagesFrom1(request, 10),
    ),
  )
  app.get('/open/qiyehao/orders/aftersale', (request) =>
    aftersaleOrders(context, requireUser(request), text(request, 'status', 10), pagesFrom1(request, 10)),
  )
  app.get('/open/qiyehao/orders/book', (request) =>
    soldBookings(context, requireUser(request), integer(request, 'typeId', 1, 1, 2), pagesFrom1(request, 10)),
  )
  app.get('/open/api/activity/publisher-orders', (request) =>
    soldSignUps(context, requireUser(request), pagesFrom1(request, 10)),
  )

  // The same `step` drives both the answer and the validity check, so a confirmation is never
  // judged by whether a refusal took place.
  for (const [action, step] of [
    ['confirm', 'grantRefund'],
    ['reject', 'refuseRefund'],
  ] as const)
    app.post(`/open/qiyehao/orders/aftersale/${action}`, (request) => {
      // Read once outside the closures, so that the answer and the check concern the same order.
      const orderId = id(request, 'orderId')
      const answer = () => answerRefund(context, requireUser(request), orderId, step)
      return idempotent(context, request, answer, {
        isStillValid: () => isTransitionDone(context, orderId, step),
      })
    })
  for (const [path, hide] of [
    ['sold', hideSoldOrder],
    ['aftersale', hideAftersale],
  ] as const)
    app.post(`/open/qiyehao/orders/${path}/delete`, (request) =>
      hide(context, requireUser(request), id(request, 'orderId')),
    )
}
