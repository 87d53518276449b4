/*
 * Serves the seller's side of orders: lists of sales, refund requests, bookings and sign-ups, and
 * the actions on them. Each list adds its own conditions to `LISTED_ORDERS`, limited to rows where
 * `me` is the seller, and `selectPage` maps the rows for the reply. The actions first pass
 * `ownOrder`. Answers to refund requests then go through `applyTransition`, while hiding an order
 * only sets a flag that the lists filter by.
 */
import { BOOKING_TYPE } from '#shared/booking'
import { toYuan } from '#shared/money'
import { SALE_STATE } from '#shared/orderStates'
import type { Context } from '../../context'
import { mediaUrl, mediaUrls } from '../../http/media'
import { type Page, type Paging, selectPage } from '../../http/paging'
import { fail } from '../../http/reply'
import { timeText } from '../../time'
import { DELETED_NAME } from '../accounts/users'
import { firstPicture } from '../content/content'
import { PRODUCTS } from '../content/kinds'
import {
  bookingStatus,
  LISTED_ORDERS,
  type ListedOrder,
  NEWEST_FIRST,
  productOrder,
  sellerStatus,
  statusOfNumber,
} from './records'
import { ownOrder, applyTransition } from './transitions'

/**
 * Sold tours (`type` 1), visa services (2) or both (0), newest first. `status` is one of `SALE_STATE`, or "".
 */
export function soldOrders(context: Context, me: number, type: number, status: string, paging: Paging) {
  // For `type` 0, `PRODUCTS[-1]` is undefined, so `:kind` becomes 0 and switches its filter off;
  // `type` 1 takes `PRODUCTS[0]`. In the same way, an empty `:status` matches every row.
  return selectPage(
    context.db,
    `${LISTED_ORDERS} WHERE o.seller_id = :me AND o.kind = 'product' AND o.seller_hid = 0
       AND (:kind = 0 OR c.kind = :kind) AND :status IN('', o.status) ${NEWEST_FIRST}`,
    { me, kind: PRODUCTS[type - 1] ?? 0, status: statusOfNumber('seller', status) },
    paging,
    soldOrder,
  )
}

const soldOrder = (order: ListedOrder) => ({
  ...productOrder(order),
  ...sellerStatus(order),
  orderId: order.id,
  orderNo: order.no,
})

/** Removes an order from the seller's list only. */
export function hideSoldOrder(context: Context, me: number, id: number): void {
  // `ownOrder` accepts just product orders by default, so the id of a booth or ticket gets 404
  // here.
  if (ownOrder(context, me, id, 'seller').status !== 'cancelled') fail(409, '仅已取消的订单可以删除')
  context.db.run('UPDATE orders SET seller_hid = 1 WHERE id = ?', id)
}

/** Orders with a refund request, newest first. `tab`: one of their states, or "all". */
export function aftersaleOrders(
  context: Context,
  me: number,
  tab: string,
  paging: Paging,
): Page<ReturnType<typeof soldOrder>> {
  // A `tab` other than the two states lists every flagged order. That includes refused requests,
  // whose orders are "open" again but keep `aftersale` = 1.
  return selectPage(
    context.db,
    `${LISTED_ORDERS} WHERE o.seller_id = :me AND o.aftersale = 1 AND :status IN('', o.status) ORDER BY o.id DESC`,
    { me, status: ['refunding', 'refunded'].includes(tab) ? tab : '' },
    paging,
    (order: ListedOrder) => {
      const sold = soldOrder(order)
      // `refuseRefund` sets `refused_at` and puts the order back to "open", so its usual status
      // name wouldn't show the refusal. A new request clears `refused_at`, but a refund by the
      // operator doesn't, hence the check for "refunded".
      return order.refused_at && order.status !== 'refunded' ? { ...sold, statusName: '已拒绝退款' } : sold
    },
  )
}

export const answerRefund = (
  context: Context,
  me: number,
  id: number,
  answer: 'grantRefund' | 'refuseRefund',
): void => {
  const order = ownOrder(context, me, id, 'seller')
  // `applyTransition` checks the kind and the status but not `owed`, so this rule has to be kept
  // here. A second answer fails there, since the order is no longer "refunding".
  if (answer === 'refuseRefund' && order.owed) fail(409, '服务未能按订单提供，需要退款，不能拒绝')
  applyTransition(context, order.id, answer)
}

/** Removes an order from the after-sales list, until the buyer asks for a refund again. */
export function hideAftersale(context: Context, me: number, id: number): void {
  // This list shows only orders with `aftersale` = 1, so a pending request would vanish from it
  // unanswered. The update leaves the status alone.
  if (ownOrder(context, me, id, 'seller').status === 'refunding') fail(409, '请先处理买家的退款申请')
  context.db.run('UPDATE orders SET aftersale = 0 WHERE id = ?', id)
}

/** Bookings of booths (`type` 1) or tickets (2) for the user's exhibitions. */
export function soldBookings(context: Context, me: number, type: number, paging: Paging) {
  return selectPage(
    context.db,
    `${LISTED_ORDERS} WHERE o.seller_id = :me AND o.kind = :kind ${NEWEST_FIRST}`,
    { me, kind: type === BOOKING_TYPE.ticket ? 'ticket' : 'booth' },
    paging,
    ({ contact, ...order }: ListedOrder) => {
      // A key that is absent from the JSON becomes "", but a stored null would stay null.
      const {
        comName = '',
        lxrName = '',
        zhanType = '',
        zhanMianJi = '',
      } = JSON.parse(contact) as Record<string, string>
      return {
        id: order.id,
        lordId: order.content_id,
        lordName: order.title ?? '',
        lordImg: mediaUrls(order.imgs),
        userId: order.buyer_id,
        nickname: order.buyerName ?? DELETED_NAME,
        visitorName: lxrName,
        statusName: bookingStatus(order, context.now()),
        comname: comName,
        zhantype: zhanType,
        zhanmianji: zhanMianJi,
      }
    },
  )
}

/**
 * Names for the results of `signUpStatus`; a status without an entry is shown with an empty name.
 */
const SIGN_UP_NAMES: Partial<Record<ListedOrder['status'], string>> = {
  open: '已报名',
  done: '已验票',
  refunded: '已退款',
  cancelled: '已取消',
}

/**
 * No transition gives a sign-up the status "done", so it's derived from the check-in. The order of
 * the tests matters: an open ticket with both `used_at` and `calledOff` set is "done", with only
 * `calledOff` it's "cancelled", and a refunded one stays "refunded" whatever the other two hold.
 */
function signUpStatus({ status, used_at, calledOff }: ListedOrder): ListedOrder['status'] {
  if (status !== 'open') return status
  if (used_at !== null) return 'done'
  return calledOff === null ? status : 'cancelled'
}

/** Tickets for the user's activities. */
export function soldSignUps(context: Context, me: number, paging: Paging) {
  return selectPage(
    context.db,
    `${LISTED_ORDERS} WHERE o.seller_id = :me AND o.kind = 'signup' ${NEWEST_FIRST}`,
    { me },
    paging,
    (order: ListedOrder) => {
      // Both the code and the name below come from this derived status, so they can't disagree.
      const status = signUpStatus(order)
      return {
        id: order.id,
        productId: order.content_id,
        productName: order.title ?? '',
        coverImage: mediaUrl(firstPicture(order)),
        startTime: timeText(order.start_at, order.zone).slice(0, 16),
        orderNo: String(order.id),
        fee: toYuan(order.total),
        status: SALE_STATE[status],
        statusName: SIGN_UP_NAMES[status] ?? '',
        buyerId: order.buyer_id,
        buyerName: order.buyerName ?? DELETED_NAME,
      }
    },
  )
}
