// Orders for tours and visa services that won't be provided, or on other dates. `calledOffEvents.ts` has the events.
import { DAY_MS } from '#shared/durations'
import { NOTICE } from '#shared/messages'
import { type ContentRow, firstPicture } from '../content/content'
import { titled } from '../noticeTexts'
import { addEssentialNotices } from '../notices'
import { fillSellersFreeSeats } from '../products/waitingList'
import { ORDER_END } from './periods'
import { CALLED_OFF, type CallOffReason, extendRefunds, LATE_REFUND_MS } from './refundRights'
import { type OrderRow, type TransitionContext, applyTransition } from './transitions'

/** News about an offer and its seller, in notices to buyers and guests. */
export const NEWS: Record<CallOffReason | 'restored', string> = {
  cancelled: '已取消',
  sellerGone: '的发布者已注销账号',
  suspended: '的发布者已被平台停用',
  restored: '的发布者已恢复服务',
}

interface AffectedOrder extends Pick<OrderRow, 'id' | 'buyer_id' | 'seller_id' | 'title' | 'status'> {
  imgs: string
  end: number
  /** 1: the seller can answer refund requests. Otherwise, the operator does. */
  hasSeller: number
}

/** Orders that are neither done nor cancelled. `condition` may use `:now` and the `values`. */
const unfinishedOrders = (
  { db, now }: TransitionContext,
  column: 'content_id' | 'seller_id' | 'buyer_id',
  id: number,
  condition: string,
  values: object = {},
): AffectedOrder[] =>
  db.all<AffectedOrder>(
    `SELECT o.id, o.buyer_id, o.seller_id, o.title, o.status, c.imgs, ${ORDER_END} AS end,
       seller.deleted_at IS NULL AND seller.suspended IS NULL AS hasSeller
     FROM orders o JOIN content c ON c.id = o.content_id JOIN users seller ON seller.id = o.seller_id
     WHERE o.${column} = :id AND o.kind = 'product' AND o.status IN('unpaid', 'open', 'refunding') AND ${condition}`,
    { ...values, id, now: now() },
  )

/**
 * Closes the unpaid orders for a deleted product (`content_id`) or of a seller who is gone or suspended (`seller_id`), and
 * tells every buyer what to do about their money. Paid orders stay open: their refund can be requested at any time.
 */
export function callOffOrders(
  context: TransitionContext,
  column: 'content_id' | 'seller_id',
  id: number,
  reason: CallOffReason,
): void {
  const isCalledOff = `${ORDER_END} > :now AND ${CALLED_OFF} IS NOT NULL`
  const orders = unfinishedOrders(context, column, id, isCalledOff)
  for (const { id, status } of orders) {
    if (reason !== 'suspended') context.db.run('UPDATE orders SET owed = 1 WHERE id = ?', id)
    if (status === 'unpaid') applyTransition(context, id, 'callOff')
  }
  notifyParties(context, orders, (order) => `${NEWS[reason]}，${adviceFor(order)}`)
}

function adviceFor({ status, hasSeller }: AffectedOrder): string {
  const refunder = hasSeller ? '商家' : '平台'
  if (status === 'unpaid') return `订单已关闭，请勿付款。如果您已付款，请联系${refunder}退款`
  if (status === 'refunding') return `您的退款申请由${refunder}处理`
  return `已付款的可随时在订单中申请退款，由${refunder}处理`
}

/**
 * The seller is restored: their tours take place again, except those that were also cancelled. Refunds for what has begun or
 * ended by now are owed.
 */
export function resumeOrders(context: TransitionContext, sellerId: number, suspendedAt: number): void {
  const isResumed = `${ORDER_END} > :suspendedAt AND ${CALLED_OFF} IS NULL`
  const orders = unfinishedOrders(context, 'seller_id', sellerId, isResumed, { suspendedAt })
  const now = context.now()
  for (const { id, end } of orders) {
    context.db.run('UPDATE orders SET owed = 1 WHERE id = ? AND ifnull(leaves_at, ?) <= ?', id, end, now)
    extendRefunds(context, Math.max(end, now + LATE_REFUND_MS), 'id = :id', { id })
  }
  notifyParties(context, orders, ({ status, end }) => {
    if (status === 'refunding') return `${NEWS.restored}，您的退款申请由商家处理`
    return end > now
      ? `${NEWS.restored}，您的订单继续有效；如不便参加，可在订单中申请退款`
      : `${NEWS.restored}，但订单已到期。如未成行，可在一周内申请退款`
  })
  fillSellersFreeSeats(context, sellerId)
}

function notifyParties(
  context: TransitionContext,
  orders: AffectedOrder[],
  textFor: (order: AffectedOrder) => string,
  receiver: 'buyer_id' | 'seller_id' = 'buyer_id',
): void {
  const notices = orders.map((order) => ({
    user_id: order[receiver],
    type: NOTICE.system,
    title: '变更通知' as const,
    content: `${titled(order.title)}${textFor(order)}`,
    link: `/pages/create/orderinfo?orderId=${order.id}`,
    img: firstPicture(order),
  }))
  for (const { user_id } of notices) context.pushFrame(user_id, { type: 'order' })
  void addEssentialNotices(context, notices)
}

/**
 * The tour has other dates now. Orders for a departure that is still ahead keep theirs, and stay open until the later end,
 * since buyer and seller may agree on either. Until then, a refund can be requested.
 */
export function announceNewDates(context: TransitionContext, before: ContentRow, after: ContentRow): void {
  const { db } = context
  const isAhead = `ifnull(max(o.leaves_at, iif(o.first_departure, :left, 0)) + ${DAY_MS} > :now, 1)`
  const ordersFor = (condition: string): AffectedOrder[] =>
    unfinishedOrders(context, 'content_id', after.id, `${isAhead} AND ${condition}`, {
      left: before.start_at,
    })
  const dates = (JSON.parse(after.data) as { groupchuxingtime?: string }).groupchuxingtime ?? ''
  const isSame = "o.travel IS c.data ->> 'groupchuxingtime'"
  const [others, same] = [ordersFor(`NOT (${isSame})`), ordersFor(`${isSame} AND o.first_departure`)]

  // The departure that the buyer knew, or the new one if it leaves them a day to decide.
  const starts = (after.start_at ?? 0) > context.now() + DAY_MS ? after.start_at : 9e15
  for (const { id, end } of others) {
    db.run(
      `UPDATE orders SET owed = 1, first_departure = min(ifnull(iif(first_departure, :left, leaves_at), 9e15), :starts),
         returns_at = max(returns_at, :ends) WHERE id = :id`,
      { id, left: before.start_at, starts, ends: after.end_at ?? 0 },
    )
    extendRefunds(context, Math.max(end, (after.end_at ?? 0) + DAY_MS), 'id = :id', { id })
  }
  for (const { id } of same)
    db.run(
      'UPDATE orders SET first_departure = 0, returns_at = ifnull(?, returns_at) WHERE id = ?',
      after.end_at,
      id,
    )

  notifyParties(context, others, ({ status }) => {
    const wayOut = status === 'unpaid' ? '取消订单' : '在订单中申请退款'
    const advice = status === 'refunding' ? '' : `，请与商家确认行程；如不便参加，可${wayOut}`
    return `的出行日期改为${dates}。您的订单仍为原日期${advice}`
  })
  notifyParties(context, same, () => `的出行日期改回${dates}，与您的订单一致`)
}

/** Notifies the sellers when a buyer has deleted their account and can't ask for refunds in the app any more. */
export function notifyBuyerGone(context: TransitionContext, buyerId: number): void {
  const orders = unfinishedOrders(context, 'buyer_id', buyerId, "o.status <> 'unpaid'")
  const text = '的买家已注销账号，如需确认行程或退款，请致电订单中的联系人'
  notifyParties(context, orders, () => text, 'seller_id')
}
