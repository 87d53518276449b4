import type { Routes } from '../../context'
import { id, text, whole } from '../../http/input'
import { requireUser } from '../../http/login'
import { once } from '../../http/once'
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

/** "/open/qiyehao/orders": what the user has sold, and what buyers want back. */
export const saleRoutes: Routes = (app, context) => {
  app.get('/open/qiyehao/orders/sold', (request) =>
    soldOrders(
      context,
      requireUser(request),
      whole(request, 'typeId', 0, 0, 2),
      text(request, 'status', 10),
      pagesFrom1(request, 10),
    ),
  )
  app.get('/open/qiyehao/orders/aftersale', (request) =>
    aftersaleOrders(context, requireUser(request), text(request, 'status', 10), pagesFrom1(request, 10)),
  )
  app.get('/open/qiyehao/orders/book', (request) =>
    soldBookings(context, requireUser(request), whole(request, 'typeId', 1, 1, 2), pagesFrom1(request, 10)),
  )
  app.get('/open/api/activity/publisher-orders', (request) =>
    soldSignUps(context, requireUser(request), pagesFrom1(request, 10)),
  )

  const steps = {
    'sold/delete': hideSoldOrder,
    'aftersale/confirm': (...of: [typeof context, number, number]) => answerRefund(...of, true),
    'aftersale/reject': (...of: [typeof context, number, number]) => answerRefund(...of, false),
    'aftersale/delete': hideAftersale,
  }
  for (const [action, act] of Object.entries(steps))
    app.post(`/open/qiyehao/orders/${action}`, (request) =>
      once(context, request, () => act(context, requireUser(request), id(request, 'orderId'))),
    )
}
