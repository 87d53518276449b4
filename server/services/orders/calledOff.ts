import { DAY_MS } from '#shared/durations'
import { NOTICE } from '#shared/messages'
import { firstPicture } from '../content/content'
import { titled } from '../noticeTexts'
import { addEssentialNotices } from '../notices'
import { type OrderRow, type TransitionContext, applyTransition } from './transitions'

/** Why a tour or visa service won't be provided: it was deleted, or its seller has left or is suspended. */
export type CallOffReason = 'cancelled' | 'sellerGone' | 'suspended'

/** SQL expression: the end of the tour that the order "o" was placed for. A visa service has none. */
const TOUR_END = `ifnull(o.returns_at + ${DAY_MS}, 9e15)`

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

/** What happened, and who settles the refunds. */
const NEWS: Record<CallOffReason, { event: string; refunder: string }> = {
  cancelled: { event: '已取消', refunder: '商家' },
  sellerGone: { event: '的发布者已注销账号', refunder: '平台' },
  suspended: { event: '的发布者已被平台停用', refunder: '平台' },
}

interface CalledOffOrder extends Pick<OrderRow, 'id' | 'buyer_id' | 'title' | 'status'> {
  imgs: string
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
  const { event, refunder } = NEWS[reason]
  const todo: Partial<Record<OrderRow['status'], string>> = {
    unpaid: '订单已关闭，请勿付款',
    open: `已付款的可随时在订单中申请退款，由${refunder}处理`,
    refunding: `您的退款申请由${refunder}处理`,
  }
  const orders = ordersAhead(context, column, id)
  for (const order of orders) if (order.status === 'unpaid') applyTransition(context, order.id, 'callOff')
  tellBuyers(context, orders, ({ status }) => `${event}，${todo[status] ?? todo.open}`)
}

/** The seller is back: what was called off takes place again. */
export const resumeOrders = (context: TransitionContext, sellerId: number): void =>
  tellBuyers(
    context,
    ordersAhead(context, 'seller_id', sellerId),
    () => '的发布者已恢复服务，您的订单继续有效',
  )

/** Unfinished orders whose tour isn't over. */
const ordersAhead = ({ db, now }: TransitionContext, column: string, id: number): CalledOffOrder[] =>
  db.all<CalledOffOrder>(
    `SELECT o.id, o.buyer_id, o.title, o.status, c.imgs FROM orders o JOIN content c ON c.id = o.content_id
     WHERE o.${column} = :id AND o.kind = 'product'
       AND o.status IN('unpaid', 'open', 'refunding') AND ${TOUR_END} > :now`,
    { id, now: now() },
  )

function tellBuyers(
  context: TransitionContext,
  orders: CalledOffOrder[],
  textFor: (order: CalledOffOrder) => string,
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
export function notifyRedated(context: TransitionContext, contentId: number, dates: string): void {
  const isOther = `SELECT 1 FROM orders o JOIN content c ON c.id = o.content_id
    WHERE o.id = ? AND (o.leaves_at IS NOT c.start_at OR o.returns_at IS NOT c.end_at)`
  const orders = ordersAhead(context, 'content_id', contentId).filter(({ id }) =>
    context.db.value(isOther, id),
  )
  for (const { id } of orders) context.db.run('UPDATE orders SET moved = 1 WHERE id = ?', id)
  tellBuyers(
    context,
    orders,
    () => `的出行日期改为${dates}。您的订单仍为原日期，请与商家确认行程；如不便参加，可在订单中申请退款`,
  )
}
