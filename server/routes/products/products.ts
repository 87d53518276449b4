/*
 * Maps the public product endpoints to the services for lists, details, SKUs and orders. Reading
 * works for guests too, with viewerId telling the services who is looking, while ordering requires
 * a login. Three paths accept the same order, and all of them go through idempotent, so a request
 * sent twice creates one order. A GET on the first of these paths tells whether an order has
 * arrived.
 */
import type { FastifyRequest } from 'fastify'
import type { Routes } from '../../context'
import { fields, id, json, optionalId, optionalNumber, text, integer } from '../../http/input'
import { perMinute } from '../../http/rateLimits'
import { requireUser, viewerId } from '../../http/login'
import { hasArrived, idempotent } from '../../http/idempotency'
import { pagesFrom1 } from '../../http/paging'
import { fail } from '../../http/reply'
import { KIND } from '../../services/content/kinds'
import { productDetail, productDescription } from '../../services/products/detail'
import { newestProducts, recommendProducts } from '../../services/products/lists'
import { isHeldByBuyer } from '../../services/orders/transitions'
import { createOrder, readBooker, readTravelers } from '../../services/products/orders'
import { listSkus } from '../../services/products/skus'

/** Lists, details and orders of group tours and visa services. */
export const productRoutes: Routes = (app, context) => {
  app.get('/open/durad/pro/recommend', (request) =>
    recommendProducts(context, viewerId(request), pagesFrom1(request, 10)),
  )

  app.get('/open/durad/pro/visa', (request) =>
    newestProducts(context, viewerId(request), KIND.visa, pagesFrom1(request, 10)),
  )

  app.get('/open/durad/pro/group', (request) =>
    newestProducts(context, viewerId(request), KIND.groupTour, pagesFrom1(request, 10)),
  )

  app.get('/open/durad/pro/detail/:id', (request) =>
    productDetail(context, viewerId(request), idInPath(request)),
  )

  app.get('/open/durad/pro/sku/list/:id', (request) =>
    listSkus(context, viewerId(request), idInPath(request)),
  )

  for (const kind of ['group', 'visa']) {
    app.get(`/open/${kind}/publicDetail`, (request) =>
      productDescription(context, viewerId(request), id(request, 'id')),
    )

    app.get(`/open/${kind}/skus`, (request) => listSkus(context, viewerId(request), id(request, 'id')))
  }

  // Shared by the GET and the POST, so both judge an earlier order by the same rule. Once the
  // buyer no longer holds it, for instance after cancelling, it doesn't count as arrived.
  const isStillValid = ({ orderId }: { orderId: number }) => isHeldByBuyer(context, orderId)
  app.get('/open/durad/pro/order/create', (request) => hasArrived(context, request, isStillValid))

  for (const path of ['/open/durad/pro/order/create', '/open/group/order', '/open/visa/order'])
    app.post(path, perMinute(30), (request) => {
      const me = requireUser(request)
      // Nothing but the login is checked until idempotent calls this. The fee and dates shown to
      // the buyer go along so that createOrder can refuse if they have changed since.
      const write = () =>
        createOrder(context, me, {
          productId: id(request, 'productid'),
          skuId: optionalId(request, 'skuid'),
          people: integer(request, 'rennum', 0, 0, 1000),
          travelers: readTravelers(json(request, 'chuxingrenList')),
          booker: readBooker(fields(request)),
          shownFee: optionalNumber(request, 'orderfee'),
          shownDates: text(request, 'chuxingtime'),
        })
      return idempotent(context, request, write, { isStillValid })
    })
}

function idInPath({ params }: FastifyRequest): number {
  const { id } = params as { id: string }
  // At most 15 digits, since every such number is below 2^53 and Number keeps it exact. Signs,
  // decimals and longer ids are answered with 400.
  return /^\d{1,15}$/.test(id) ? Number(id) : fail(400, '参数错误')
}
