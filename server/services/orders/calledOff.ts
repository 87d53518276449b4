import { NOTICE } from '#shared/messages'
import { firstPicture } from '../content/content'
import { titled } from '../noticeTexts'
import { addEssentialNotices } from '../notices'
import { fillSellersFreeSeats } from '../products/waitingList'
import { TOUR_END } from './periods'
import { ANYTIME, extendRefunds, NOTICE_PERIOD_MS } from './refundRights'
import { type OrderRow, type TransitionContext, applyTransition } from './transitions'

/** Why a tour or visa service won't be provided: it was deleted, or its seller has left or is suspended. */
export type CallOffReason = 'cancelled' | 'sellerGone' | 'suspended'

/**
 * SQL expression: the `CallOffReason` of the product order "o" for the content "c", or NULL. It isn't stored, so a
 * seller who is restored goes on where they were.
 */
export const CALLED_OFF = `(SELECT CASE WHEN seller.deleted_at < ${TOUR_END} THEN 'sellerGone'
    WHEN c.deleted_at < ${TOUR_END} THEN 'cancelled' WHEN seller.suspended IS NOT NULL THEN 'suspended' END
  FROM users seller WHERE seller.id = o.seller_id AND o.kind = 'product')`

export const callOffReason = ({ db }: Pick<TransitionContext, 'db'>, orderId: number): CallOffReason | null =>
  db.value<CallOffReason | null>(
    `SELECT ${CALLED_OFF} FROM orders o JOIN content c ON c.id = o.content_id WHERE o.id = ?`,
    orderId,
  ) ?? null

const NEWS: Record<CallOffReason, string> = {
  cancelled: '已取消',
  sellerGone: '的发布者已注销账号',
  suspended: '的发布者已被平台停用',
}

interface AffectedOrder extends Pick<OrderRow, 'id' | 'buyer_id' | 'title' | 'status' | 'leaves_at'> {
  imgs: string
  /** 1: the seller can answer refund requests. Otherwise, the operator does. */
  hasSeller: number
}

/**
 * Closes the unpaid orders for a product (`content_id`) or of a seller (`seller_id`), and tells every buyer what to do
 * about their money. Paid orders stay open: their refund can be requested at any time.
 */
export function callOffOrders(
  context: TransitionContext,
  column: 'content_id' | 'seller_id',
  id: number,
  reason: CallOffReason,
): void {
  const orders = unfinishedOrders(context, column, id, `${TOUR_END} > :now`)
  for (const order of orders) if (order.status === 'unpaid') applyTransition(context, order.id, 'callOff')
  tellBuyers(context, orders, (order) => `${NEWS[reason]}，${adviceFor(order)}`)
}

function adviceFor({ status, hasSeller }: AffectedOrder): string {
  const refunder = hasSeller ? '商家' : '平台'
  if (status === 'unpaid') return `订单已关闭，请勿付款。如果您已付款，请联系${refunder}退款`
  if (status === 'refunding') return `您的退款申请由${refunder}处理`
  return `已付款的可随时在订单中申请退款，由${refunder}处理`
}

/**
 * The seller is restored: their tours take place again, except those that were also cancelled. If a tour has left
 * meanwhile or leaves within a day, its buyers had no time to decide, so they can still ask for a refund.
 */
export function resumeOrders(context: TransitionContext, sellerId: number): void {
  const resumed = (condition: string): AffectedOrder[] =>
    unfinishedOrders(context, 'seller_id', sellerId, `${CALLED_OFF} IS NULL AND ${condition}`)
  const [ahead, missed] = [resumed(`${TOUR_END} > :now`), resumed(`${TOUR_END} <= :now`)]
  const isSoon = ({ leaves_at }: AffectedOrder): boolean =>
    (leaves_at ?? Infinity) - context.now() < NOTICE_PERIOD_MS
  extendRefundsOf(context, [...ahead.filter(isSoon), ...missed])

  const textFor = ({ status }: AffectedOrder, news: string): string =>
    `的发布者已恢复服务，${status === 'refunding' ? '您的退款申请由商家处理' : news}`
  tellBuyers(context, ahead, (order) =>
    textFor(order, `您的订单继续有效${isSoon(order) ? '；如不便参加，可在订单中申请退款' : ''}`),
  )
  tellBuyers(context, missed, (order) => textFor(order, '但出行日期已过。如未成行，可在订单中申请退款'))
  fillSellersFreeSeats(context, sellerId)
}

const extendRefundsOf = (context: TransitionContext, orders: AffectedOrder[]): void =>
  extendRefunds(context, ANYTIME, 'id IN (SELECT value FROM json_each(:ids))', {
    ids: JSON.stringify(orders.map(({ id }) => id)),
  })

/** Orders that are neither done nor cancelled. `condition` may use `:now`. */
const unfinishedOrders = (
  { db, now }: TransitionContext,
  column: 'content_id' | 'seller_id',
  id: number,
  condition: string,
): AffectedOrder[] =>
  db.all<AffectedOrder>(
    `SELECT o.id, o.buyer_id, o.title, o.status, o.leaves_at, c.imgs, 
       seller.deleted_at IS NULL AND seller.suspended IS NULL AS hasSeller
     FROM orders o JOIN content c ON c.id = o.content_id JOIN users seller ON seller.id = o.seller_id
     WHERE o.${column} = :id AND o.kind = 'product' AND o.status IN('unpaid', 'open', 'refunding') AND ${condition}`,
    { id, now: now() },
  )

function tellBuyers(
  context: TransitionContext,
  orders: AffectedOrder[],
  textFor: (order: AffectedOrder) => string,
): void {
  const notices = orders.map((order) => ({
    user_id: order.buyer_id,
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
 * Tells buyers that the tour now has other dates than those they have booked. Their orders keep the old ones, and can
 * be refunded at any time, also afterwards: buyer and seller may have agreed on the new dates.
 */
export function offerRefundsForNewDates(context: TransitionContext, contentId: number, dates: string): void {
  const ordersFor = (isSame: string): AffectedOrder[] =>
    unfinishedOrders(context, 'content_id', contentId, `${TOUR_END} > :now AND ${isSame}`)
  const isSame = '(o.leaves_at IS c.start_at AND o.returns_at IS c.end_at)'
  const [others, same] = [ordersFor(`NOT ${isSame}`), ordersFor(`${isSame} AND o.refund_until IS NOT NULL`)]
  extendRefundsOf(context, others)
  tellBuyers(context, others, ({ status }) => {
    const wayOut = status === 'unpaid' ? '取消订单' : '在订单中申请退款'
    const advice = status === 'refunding' ? '' : `，请与商家确认行程；如不便参加，可${wayOut}`
    return `的出行日期改为${dates}。您的订单仍为原日期${advice}`
  })
  tellBuyers(context, same, () => `的出行日期改回${dates}，与您的订单一致`)
}

/** Notifies the sellers when a buyer has deleted their account and can't ask for refunds in the app any more. */
export function notifyBuyerGone(context: TransitionContext, buyerId: number): void {
  const orders = context.db.all<{ id: number; seller_id: number; title: string; imgs: string }>(
    `SELECT o.id, o.seller_id, o.title, c.imgs FROM orders o JOIN content c ON c.id = o.content_id
     WHERE o.buyer_id = ? AND o.kind = 'product' AND o.status IN('open', 'refunding')`,
    buyerId,
  )
  const notices = orders.map(({ id, seller_id, title, imgs }) => ({
    user_id: seller_id,
    type: NOTICE.system,
    title: '订单通知' as const,
    content: `${titled(title)}的买家已注销账号，如需确认行程或退款，请致电订单中的联系人`,
    link: `/pages/create/orderinfo?orderId=${id}`,
    img: firstPicture({ imgs }),
  }))
  void addEssentialNotices(context, notices)
}
