/*
 * Maps the buyer's HTTP endpoints for orders and bookings to the order services. Handlers take the
 * user from the login, read the ids, filters and page from the request, and return what the
 * service returns. Cancelling, refunding and reviewing go through the idempotency helper, which
 * gets the service call as a function instead of its result. Both review endpoints share one form
 * reader and differ only in the id field and the kinds of product they pass on.
 */
import type { FastifyRequest } from 'fastify'
import type { Routes } from '../../context'
import { id, text, integer } from '../../http/input'
import { perMinute } from '../../http/rateLimits'
import { requireUser } from '../../http/login'
import { idempotent } from '../../http/idempotency'
import { pagesFrom1 } from '../../http/paging'
import { fail } from '../../http/reply'
import { sentPictures } from '../../services/files/files'
import {
  askRefund,
  bookingDetail,
  bookings,
  boughtOrders,
  cancelOrder,
  hideBooking,
  hideOrder,
  orderDetail,
} from '../../services/orders/bought'
import { type NewReview, reviewOrder } from '../../services/orders/review'
import { isTransitionDone } from '../../services/orders/transitions'
import { TEXT_LIMITS } from '#shared/textLimits'

const { text: MAX_CHARS, pictures: MAX_PICTURES, stars: MAX_STARS } = TEXT_LIMITS.review

/** "/open/mine/order", "/open/mine/book": the buyer's orders and bookings. */
export const orderRoutes: Routes = (app, context) => {
  app.get('/open/mine/order', (request) =>
    boughtOrders(
      context,
      requireUser(request),
      integer(request, 'typeId', 1, 1, 2),
      text(request, 'status', 10),
      pagesFrom1(request),
    ),
  )
  // Older apps use separate paths for tours and visas.
  for (const path of ['/open/mine/order/detail', '/open/group/order/detail', '/open/visa/order/detail'])
    app.get(path, (request) => orderDetail(context, requireUser(request), id(request, 'orderId')))

  // Each row holds the last part of the path, the service function and the name of its transition.
  // The constant assertion keeps the names as literal types, so a row with an unknown transition
  // does not compile.
  for (const [action, act, step] of [
    ['cancel', cancelOrder, 'cancel'],
    ['refund', askRefund, 'askRefund'],
  ] as const)
    app.post(`/open/mine/order/${action}`, perMinute(60), (request) => {
      const orderId = id(request, 'orderId')
      // Asks whether this order has gone through the step of the current row, so cancelling looks
      // for 'cancel' and refunding for 'askRefund'. It uses the same order id as the action.
      const isStillValid = () => isTransitionDone(context, orderId, step)
      return idempotent(context, request, () => act(context, requireUser(request), orderId), {
        isStillValid,
      })
    })
  app.post('/open/mine/order/delete', perMinute(60), (request) =>
    hideOrder(context, requireUser(request), id(request, 'orderId')),
  )

  app.get('/open/mine/book/list', (request) =>
    bookings(context, requireUser(request), integer(request, 'typeId', 1, 1, 2), pagesFrom1(request)),
  )
  app.get('/open/mine/book/detail', (request) =>
    bookingDetail(context, requireUser(request), id(request, 'bookId')),
  )
  app.post('/open/mine/book/delete', (request) =>
    hideBooking(context, requireUser(request), id(request, 'bookId')),
  )

  app.post('/open/mine/order/review', perMinute(30), (request) => {
    // The form is read before the idempotency helper is called, so a refused score or picture
    // count never gets that far.
    const review = readReview(request)
    return idempotent(context, request, () =>
      reviewOrder(context, requireUser(request), id(request, 'orderId'), ['product'], review),
    )
  })
  // A booking is reviewed through the same service as an order, with bookId as the id. The list of
  // kinds is what separates the two endpoints.
  app.post('/open/mine/book/review', perMinute(30), (request) => {
    const review = readReview(request)
    return idempotent(context, request, () =>
      reviewOrder(context, requireUser(request), id(request, 'bookId'), ['booth', 'ticket'], review),
    )
  })

  function readReview(request: FastifyRequest): NewReview {
    requireUser(request)
    // The bounds are one wider than the valid scores at both ends, so 0 and MAX_STARS + 1 are
    // within them and meet the star message on the next line.
    const score = integer(request, 'score', 0, 0, MAX_STARS + 1)
    if (score < 1 || score > MAX_STARS) fail(400, `请选择1至${MAX_STARS}星`)
    const imgs = sentPictures(context, text(request, 'imgs', 2000))
    if (imgs.length > MAX_PICTURES) fail(400, `最多${MAX_PICTURES}张图片`)
    // The pictures become one string separated by semicolons, after the count has been checked on
    // the list.
    return { score, body: text(request, 'content', MAX_CHARS), imgs: imgs.join(';') }
  }
}
