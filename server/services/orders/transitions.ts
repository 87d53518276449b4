import { DAY_MS } from '#shared/durations'
import { NOTICE } from '#shared/messages'
import { toYuan } from '#shared/money'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { fillFreeSeats } from '../products/waitingList'
import { noticeTexts } from '../noticeTexts'
import { addNotice } from '../notices'
import { VISA_PERIOD_MS } from './periods'

export type OrderStatus = 'unpaid' | 'open' | 'done' | 'cancelled' | 'refunding' | 'refunded'

export interface OrderRow {
  id: number
  no: string
  kind: 'product' | 'booth' | 'ticket' | 'signup'
  buyer_id: number
  seller_id: number
  content_id: number
  sku_id: number | null
  title: string | null
  sku_name: string | null
  qty: number
  /** Price in fen: per place, and in total. */
  unit: number
  total: number
  status: OrderStatus
  /** People who are on the tour's waiting list. */
  waiting: number
  people: string
  contact: string
  refused_at: number | null
  created_at: number
  /** When `status` last changed. */
  changed_at: number | null
  /** The tour's departure, as it was at the time of the order. */
  leaves_at: number | null
  /** The tour's last day, or half a year after the payment of a visa service. */
  returns_at: number | null
  /** "2026-05-01至2026-05-09" */
  travel: string | null
  /** The earlier departure of both if the tour got other dates, else 0. `returns_at` is the later end then. */
  first_departure: number
  /** Until when a refund is possible, as the buyer was told: `REFUND_RIGHT`. */
  refund_until: number | null
  /** 1: the requested refund can't be refused. */
  owed: number
  /** 1: cancelled since it wasn't paid in time, or was called off. The payment may still arrive. */
  expired: number
  /** Latest check-in of a ticket: `admission.ts`. */
  used_at: number | null
}

interface Transition {
  /** Kinds of orders that have this transition. */
  of: OrderRow['kind'] | OrderRow['kind'][]
  from: OrderStatus | OrderStatus[]
  to: OrderStatus
  /** Error message if the order has another status, in place of `CHANGED`. */
  refusal?: string
  /** Notices to the buyer and the seller. "{fee}" stands for the amount, "{waiting}" for the people on the waiting list. */
  buyerNotice?: string
  /** For a ticket, only if it has a price. */
  sellerNotice?: string
  /** Where the seller's notice leads, if not to the order. */
  sellerPage?: string
  /** Further SQL assignments. */
  sets?: string
}

const CHANGED = '订单状态已变，请刷新'

const TICKET_KINDS: OrderRow['kind'][] = ['signup', 'ticket']

/** A visa service has no dates. Its order ends some time after the payment. */
const VISA_ENDS = `returns_at = iif(leaves_at IS NULL, :now + ${VISA_PERIOD_MS}, returns_at)`

/** The operator may finish a visa service early. */
const ENDS_NOW = `returns_at = min(returns_at, :now - ${DAY_MS})`

/** State machine of product orders and tickets. Nothing else changes their status. */
export const TRANSITIONS = {
  pay: {
    of: 'product',
    from: 'unpaid',
    to: 'open',
    buyerNotice: '订单已支付成功{waiting}',
    sellerNotice: '买家已付款',
    sets: VISA_ENDS,
  },
  /** The buyer has paid after the order had expired. */
  payLate: {
    of: 'product',
    from: 'cancelled',
    to: 'open',
    buyerNotice: '订单已支付成功{waiting}',
    sellerNotice: '买家已付款，订单已恢复',
    sets: VISA_ENDS,
  },
  cancel: {
    of: 'product',
    from: 'unpaid',
    to: 'cancelled',
    refusal: '仅待支付的订单可以取消',
    sellerNotice: '买家已取消订单',
  },
  expire: {
    of: 'product',
    from: 'unpaid',
    to: 'cancelled',
    buyerNotice: '订单超时未支付，已自动取消。如果您已付款，请联系商家确认，有名额时订单可以恢复',
    sellerNotice: '订单超时未支付，已自动取消',
    sets: 'expired = 1',
  },
  /** The tour or visa service won't be provided. `callOffSales` notifies the buyer. */
  callOff: { of: 'product', from: 'unpaid', to: 'cancelled', sets: 'expired = 1' },
  finish: { of: 'product', from: 'open', to: 'done', refusal: '订单不在待出行状态', sets: ENDS_NOW },
  /** Some travellers never got a regular seat. Their buyer has paid for them, and may ask for a refund. */
  finishWaitlisted: {
    of: 'product',
    from: 'open',
    to: 'done',
    buyerNotice: '行程已结束，但订单中有人一直在补位。如未成行，可在结束后一周内申请退款',
  },
  /** A visa service has no dates: its order ends some time after the payment. */
  finishVisa: {
    of: 'product',
    from: 'open',
    to: 'done',
    buyerNotice: '付款已满半年，订单已自动完成。如签证服务尚未完成，请联系商家或客服',
    sellerNotice: '买家付款已满半年，订单已自动完成',
  },
  askRefund: {
    of: 'product',
    from: ['open', 'done'],
    to: 'refunding',
    refusal: '仅待出行的订单可以申请退款',
    sellerNotice: '买家申请退款，请及时处理',
    sellerPage: '/pages/create/qiyehao_list_shouhou',
    sets: 'aftersale = 1, refused_at = NULL',
  },
  refuseRefund: {
    of: 'product',
    from: 'refunding',
    to: 'open',
    refusal: '该订单没有待处理的退款申请',
    buyerNotice: '商家已拒绝您的退款申请',
    sets: 'refused_at = :now, buyer_hid = 0', // the order is active again, so the buyer must see it
  },
  grantRefund: {
    of: 'product',
    from: 'refunding',
    to: 'refunded',
    refusal: '该订单没有待处理的退款申请',
    buyerNotice: '商家已同意退款，¥{fee}将由商家退还给您',
    sellerNotice: '您已同意退款，请尽快将¥{fee}退还给买家',
  },
  /** By the operator, for example if the seller is gone or the tour never took place. */
  refund: {
    of: 'product',
    from: ['open', 'refunding', 'done'],
    to: 'refunded',
    refusal: '该订单未支付或已退款',
    buyerNotice: '平台已同意退款，¥{fee}应由商家退还给您',
    sellerNotice: '平台已同意买家退款，请尽快将¥{fee}退还给买家',
  },
  /** By the operator: the buyer has paid for an order that had expired or was called off, and can't be revived. */
  refundLate: {
    of: 'product',
    from: 'cancelled',
    to: 'refunded',
    refusal: '该订单未支付或已退款',
    buyerNotice: '订单取消后收到您的付款，¥{fee}应由商家退还给您',
    sellerNotice: '订单取消后买家仍付了款，请尽快将¥{fee}退还给买家',
  },
  /** A ticket can be returned without the organiser's consent, also while it rests. */
  returnTicket: {
    of: TICKET_KINDS,
    from: ['open', 'cancelled'],
    to: 'refunded',
    refusal: '该票券已使用或已退款',
    sellerNotice: '有1人退票，如已收款请退还¥{fee}',
  },
  /** The holder may not come for now, or has closed the account: `restingTickets.ts`. */
  rest: { of: TICKET_KINDS, from: 'open', to: 'cancelled' },
  reopen: { of: TICKET_KINDS, from: 'cancelled', to: 'open', sets: 'buyer_hid = 0, ticket_hid = 0' },
  /** By the operator, for example if a suspended organiser has collected fees. */
  refundTicket: {
    of: TICKET_KINDS,
    from: ['open', 'cancelled'],
    to: 'refunded',
    refusal: '该票券已退款',
    buyerNotice: '平台已为您退票',
    sellerNotice: '平台已为1人退票，如已收款请退还¥{fee}',
  },
} satisfies Record<string, Transition>

export type TransitionName = keyof typeof TRANSITIONS

/** The part of the context that admin commands have, too. */
export type TransitionContext = Pick<Context, 'db' | 'now' | 'pushFrame'>

/**
 * Changes an order's status, notifies both sides, and returns the places of a cancelled or refunded order to
 * the stock. Only the first of two competing requests succeeds, so places are never returned twice.
 */
export function applyTransition(context: TransitionContext, id: number, name: TransitionName): void {
  const { db, now, pushFrame } = context
  const { of, from, to, refusal, sets, ...notices }: Transition = TRANSITIONS[name]
  const order = db.get<OrderRow>('SELECT * FROM orders WHERE id = ?', id) ?? fail(404, '订单不存在')
  const { buyer_id, seller_id, sku_id, qty, total, leaves_at } = order
  db.transaction(() => {
    const changed = db.run(
      `UPDATE orders SET status = :to, changed_at = :now,
         freed_at = iif(status = 'cancelled', changed_at, freed_at)${sets ? `, ${sets}` : ''}
       WHERE id = :id AND kind IN (SELECT value FROM json_each(:of))
       AND status IN (SELECT value FROM json_each(:from))`,
      { id, of: JSON.stringify([of].flat()), from: JSON.stringify([from].flat()), to, now: now() },
    )
    if (!changed) fail(409, refusal ?? CHANGED)
    // Seats need no update, since they are counted from the orders. If the tour now leaves on another day, its
    // stock is for that day, so this order returns nothing to it.
    const isFreed = (to === 'cancelled' || to === 'refunded') && order.status !== 'cancelled'
    if (isFreed)
      db.run(
        `UPDATE skus SET stock = stock + ? WHERE id = ?
         AND (SELECT start_at FROM content WHERE id = skus.content_id) IS ?`,
        qty,
        sku_id,
        leaves_at,
      )
    if (isFreed) fillFreeSeats(context, order.content_id)

    const { buyerNotice, sellerNotice, sellerPage } = notices
    if (buyerNotice) notify(context, order, buyer_id, buyerNotice)
    if (sellerNotice && (order.kind === 'product' || total))
      notify(context, order, seller_id, sellerNotice, sellerPage)
  })
  for (const side of new Set([buyer_id, seller_id])) pushFrame(side, { type: 'order' })
}

/** For the operator: refunds an order for a tour or visa service, or returns a ticket. */
export function refundByOperator(context: TransitionContext, id: number): void {
  const order = context.db.get<OrderRow>('SELECT * FROM orders WHERE id = ?', id)
  const step = order?.expired ? 'refundLate' : 'refund'
  applyTransition(context, id, order && TICKET_KINDS.includes(order.kind) ? 'refundTicket' : step)
}

/**
 * Idempotency check: false if the order has its old status again, such as after a refused refund. Then the
 * request may be repeated.
 */
export function isTransitionDone({ db }: TransitionContext, id: number, name: TransitionName): boolean {
  const { from }: Transition = TRANSITIONS[name]
  return ![from].flat().includes(db.value('SELECT status FROM orders WHERE id = ?', id)!)
}

/** Idempotency check: after a cancellation or refund, the same order may be placed again. */
export const isHeldByBuyer = ({ db }: TransitionContext, id: number): boolean =>
  db.value("SELECT 1 FROM orders WHERE id = ? AND status NOT IN('cancelled', 'refunded')", id) === 1

function notify(
  context: TransitionContext,
  order: OrderRow,
  user_id: number,
  text: string,
  page?: string,
): void {
  const { id, kind, title, total, waiting, content_id, buyer_id, seller_id } = order
  const words = text
    .replace('{fee}', String(toYuan(total)))
    .replace('{waiting}', waiting ? `，其中${waiting}人补位中` : '')
  // The list of sold tickets shows the organiser who returned one, and lets them write to this user.
  const ticketPage =
    user_id === buyer_id
      ? '/pages/mine/piaojia'
      : `/pages/create/qiyehao_list_maichu?tab=${kind === 'ticket' ? 'ticket' : 'activity'}`
  const imgs = context.db.value<string>('SELECT imgs FROM content WHERE id = ?', content_id)
  const notice = {
    user_id,
    type: kind === 'signup' ? NOTICE.activity : NOTICE.system,
    title: '订单通知' as const,
    actor_id: user_id === buyer_id ? seller_id : buyer_id,
    content: noticeTexts.orderChanged(title, words),
    link: page ?? (kind === 'product' ? `/pages/create/orderinfo?orderId=${id}` : ticketPage),
    img: imgs?.split(';')[0],
  }
  addNotice(context, notice, { isEssential: true })
}

/** Access control: the order, if it has one of these kinds and belongs to the user. Ids are easy to guess. */
export function ownOrder(
  { db }: TransitionContext,
  me: number,
  id: number,
  side: 'buyer' | 'seller' | 'either',
  kinds: OrderRow['kind'][] = ['product'],
): OrderRow {
  const order = db.get<OrderRow>('SELECT * FROM orders WHERE id = ?', id)
  const isParty =
    (side !== 'seller' && order?.buyer_id === me) || (side !== 'buyer' && order?.seller_id === me)
  return order && isParty && kinds.includes(order.kind) ? order : fail(404, '订单不存在')
}
