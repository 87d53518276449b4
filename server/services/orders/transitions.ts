import { NOTICE } from '#shared/messages'
import { toYuan } from '#shared/money'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { noticeTexts } from '../noticeTexts'
import { addNotice } from '../notices'

export type OrderStatus = 'unpaid' | 'open' | 'used' | 'done' | 'cancelled' | 'refunding' | 'refunded'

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
  /** In fen, for each and for all. */
  unit: number
  total: number
  status: OrderStatus
  people: string
  contact: string
  refused_at: number | null
  created_at: number
  /** Of a tour, as it was when it was bought. */
  leaves_at: number | null
  /** "2026-05-01至2026-05-09" */
  travel: string | null
}

interface Transition {
  /** The kind of order that takes it. */
  of: OrderRow['kind']
  from: OrderStatus | OrderStatus[]
  to: OrderStatus
  /** Why it can't be taken from where the order stands. */
  refusal: string
  /** What the two sides read of it. */
  buyerReads?: string
  sellerReads?: string
  /** What the seller reads if it has cost something, before the sum that he may owe. */
  debtorReads?: string
}

/** All that can happen to an order, a booking or a sign-up. Nothing else changes its status. */
export const TRANSITIONS = {
  pay: {
    of: 'product',
    from: 'unpaid',
    to: 'open',
    refusal: '订单状态已变，请刷新',
    buyerReads: '订单已支付成功',
    sellerReads: '买家已付款',
  },
  cancel: {
    of: 'product',
    from: 'unpaid',
    to: 'cancelled',
    refusal: '仅待支付的订单可以取消',
    sellerReads: '买家已取消订单',
  },
  expire: {
    of: 'product',
    from: 'unpaid',
    to: 'cancelled',
    refusal: '订单状态已变，请刷新',
    buyerReads: '订单超时未支付，已自动取消',
    sellerReads: '订单超时未支付，已自动取消',
  },
  finish: { of: 'product', from: 'open', to: 'done', refusal: '订单不在待出行状态' },
  askRefund: {
    of: 'product',
    from: 'open',
    to: 'refunding',
    refusal: '仅待出行的订单可以申请退款',
    sellerReads: '买家申请退款，请及时处理',
  },
  refuseRefund: {
    of: 'product',
    from: 'refunding',
    to: 'open',
    refusal: '该订单没有待处理的退款申请',
    buyerReads: '商家已拒绝您的退款申请',
  },
  grantRefund: {
    of: 'product',
    from: 'refunding',
    to: 'refunded',
    refusal: '该订单没有待处理的退款申请',
    buyerReads: '商家已同意退款',
  },
  /** By whoever runs the server: one of the two may have gone, or the journey never took place. */
  refund: {
    of: 'product',
    from: ['open', 'refunding', 'done'],
    to: 'refunded',
    refusal: '该订单未支付或已退款',
    buyerReads: '平台已同意退款',
    sellerReads: '平台已同意买家退款',
  },
  /** A ticket for an activity is given back without anybody's consent. */
  returnTicket: {
    of: 'signup',
    from: 'open',
    to: 'refunded',
    refusal: '该票券已使用或已退款',
    debtorReads: '有1人退票',
  },
  /** Its holder has closed his account. */
  voidTicket: {
    of: 'signup',
    from: 'open',
    to: 'cancelled',
    refusal: '该票券已使用或已退款',
    debtorReads: '有1人注销账号，票券已失效',
  },
  checkIn: { of: 'signup', from: 'open', to: 'used', refusal: '该票券已使用或已退款' },
} satisfies Record<string, Transition>

export type TransitionName = keyof typeof TRANSITIONS

/** What a step needs; also a command has it. */
export type TransitionContext = Pick<Context, 'db' | 'now' | 'pushFrame'>

/**
 * Takes an order a step further, tells both sides, and gives back what it held when it ends without a sale. Whoever
 * comes second finds another status and is refused, so nothing is ever given back twice.
 */
export function applyTransition(context: TransitionContext, id: number, name: TransitionName): void {
  const { db, now, pushFrame } = context
  const { of, from, to, refusal, buyerReads, sellerReads, debtorReads }: Transition = TRANSITIONS[name]
  const order = db.get<OrderRow>('SELECT * FROM orders WHERE id = ?', id) ?? fail(404, '订单不存在')
  const { buyer_id, seller_id, sku_id, qty, total, leaves_at } = order
  db.transaction(() => {
    const changed = db.run(
      `UPDATE orders SET status = :to, changed_at = :now WHERE id = :id AND kind = :of
       AND status IN (SELECT value FROM json_each(:from))`,
      { id, of, from: JSON.stringify([from].flat()), to, now: now() },
    )
    if (!changed) fail(409, refusal)
    // The places of tours and activities are counted from their orders; only the stock is a number of its own, and
    // that of a tour which now leaves on another day has none of these.
    if (to === 'cancelled' || to === 'refunded')
      db.run(
        `UPDATE skus SET stock = stock + ? WHERE id = ?
         AND (SELECT start_at FROM content WHERE id = skus.content_id) IS ?`,
        qty,
        sku_id,
        leaves_at,
      )
    if (name === 'askRefund') db.run('UPDATE orders SET aftersale = 1, refused_at = NULL WHERE id = ?', id)
    // It goes on, so it must not stay hidden.
    if (name === 'refuseRefund')
      db.run('UPDATE orders SET refused_at = ?, buyer_hid = 0 WHERE id = ?', now(), id)

    if (buyerReads) notify(context, order, buyer_id, buyerReads, `/pages/create/orderinfo?orderId=${id}`)
    if (sellerReads) notify(context, order, seller_id, sellerReads, sellerPage(name, id))
    if (debtorReads && total)
      notify(context, order, seller_id, `${debtorReads}，如已收款请退还¥${toYuan(total)}`, SOLD_TICKETS_PAGE)
  })
  for (const side of new Set([buyer_id, seller_id])) pushFrame(side, { type: 'order' })
}

/** An order that stands again where the step begins, such as after a refused refund, waits for it anew. */
export function isTransitionDone({ db }: TransitionContext, id: number, name: TransitionName): boolean {
  const { from }: Transition = TRANSITIONS[name]
  return ![from].flat().includes(db.value('SELECT status FROM orders WHERE id = ?', id)!)
}

/** Its buyer still has what he ordered. */
export const isHeldByBuyer = ({ db }: TransitionContext, id: number): boolean =>
  db.value("SELECT 1 FROM orders WHERE id = ? AND status NOT IN('cancelled', 'refunded')", id) === 1

/** Where an organiser finds who it was, and writes to him. */
const SOLD_TICKETS_PAGE = '/pages/create/qiyehao_list_maichu?tab=activity'

const sellerPage = (step: TransitionName, id: number): string =>
  step === 'askRefund' ? '/pages/create/qiyehao_list_shouhou' : `/pages/create/orderinfo?orderId=${id}`

function notify(
  context: TransitionContext,
  order: OrderRow,
  user_id: number,
  text: string,
  link: string,
): void {
  const imgs = context.db.value<string>('SELECT imgs FROM content WHERE id = ?', order.content_id)
  const notice = {
    user_id,
    type: order.kind === 'signup' ? NOTICE.activity : NOTICE.system,
    actor_id: user_id === order.buyer_id ? order.seller_id : order.buyer_id,
    content: noticeTexts.orderChanged(order.title, text),
    link,
    img: imgs?.split(';')[0],
  }
  addNotice(context, notice, { isEssential: true })
}

/** For whoever keeps the books: the orders that still have a step ahead of them, the newest first. */
export const openOrders = ({ db }: Pick<Context, 'db'>) =>
  db
    .all<Pick<OrderRow, 'id' | 'no' | 'title' | 'total' | 'status'> & { buyer: string }>(
      `SELECT o.id, o.no, o.title, u.nickname AS buyer, o.total, o.status
       FROM orders o JOIN users u ON u.id = o.buyer_id
       WHERE o.kind = 'product' AND o.status IN('unpaid', 'open', 'refunding') ORDER BY o.id DESC`,
    )
    .map(({ id, no, title, buyer, total, status }) => ({ id, no, title, buyer, yuan: toYuan(total), status }))

/** An order of one of these kinds to which the user is a party. Ids can be counted, so nobody else gets one. */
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
