import { BOOKING_TYPE } from '#shared/booking'
import { toYuan } from '#shared/money'
import { ORDER_STATE, SALE_STATE } from '#shared/orderStates'
import { mediaUrls } from '../../http/media'
import type { ProductKind } from '../products/lists'
import { KNOWN_EVENTS, type ShownEvent } from './knownEvents'
import { isOver } from './periods'
import { CALLED_OFF, type CallOffReason, REFUND_RIGHT, type RefundRight } from './refundRights'
import type { OrderRow, OrderStatus } from './transitions'

export interface ListedOrder extends OrderRow, ShownEvent, RefundRight {
  content_kind: ProductKind
  eventDeletedAt: number | null
  calledOff: CallOffReason | null
  /** 1: the seller's account is deleted or suspended. */
  isSellerGone: number
  /** Null if the account is deleted. */
  buyerName: string | null
  /** Required documents of a visa service, as JSON. */
  documents: string | null
  /** Whether the buyer has reviewed this order. Bookings are free, so one review per exhibition is allowed. */
  reviewed: number
}

export const LISTED_ORDERS = `SELECT o.*, c.kind AS content_kind, c.imgs, c.start_at, c.end_at, c.zone, c.place, c.address,
    c.deleted_at AS eventDeletedAt,
    ${CALLED_OFF} AS calledOff, ${REFUND_RIGHT},
    (SELECT deleted_at IS NOT NULL OR suspended IS NOT NULL FROM users WHERE id = o.seller_id) AS isSellerGone,
    (SELECT nickname FROM users WHERE id = o.buyer_id AND deleted_at IS NULL) AS buyerName,
    CASE o.kind WHEN 'product' THEN EXISTS(SELECT 1 FROM comments r WHERE r.order_id = o.id)
      ELSE EXISTS(SELECT 1 FROM comments r WHERE r.user_id = o.buyer_id AND r.content_id = o.content_id AND r.kind = 'review')
    END AS reviewed
  FROM orders o CROSS JOIN ${KNOWN_EVENTS} c ON c.id = o.content_id`

/** Newest first. Orders that an update has split have higher ids than newer ones. */
export const NEWEST_FIRST = 'ORDER BY o.created_at DESC, o.id DESC'

const STATUS_NAMES: Record<OrderStatus, string> = {
  unpaid: '待支付',
  open: '待出行',
  done: '已完成',
  cancelled: '已取消',
  refunding: '退款审核中',
  refunded: '已退款',
}

/** Names for a paid order that waits for its refund. Sellers only see the first one. */
const CALLED_OFF_NAMES: Record<CallOffReason, string> = {
  cancelled: '已取消，待退款',
  sellerGone: '商家已注销',
  suspended: '商家已停用',
}

type Status = Pick<ListedOrder, 'status' | 'calledOff' | 'waiting'>

const isCalledOff = ({ status, calledOff }: Status): boolean => status === 'open' && calledOff !== null

const isWaitlisted = ({ status, waiting }: Status): boolean =>
  waiting > 0 && (status === 'unpaid' || status === 'open')

function statusName(order: Status): string {
  if (isCalledOff(order)) return CALLED_OFF_NAMES[order.calledOff!]
  if (isWaitlisted(order)) return order.status === 'unpaid' ? '待支付（补位）' : '补位中'
  return STATUS_NAMES[order.status]
}

export const buyerStatus = (order: Status) => ({
  statusId: ORDER_STATE[order.status],
  statusName: statusName(order),
  isCalledOff: isCalledOff(order),
  /** Number of people without a regular seat. */
  waitingNum: isWaitlisted(order) ? order.waiting : 0,
})

export const sellerStatus = (order: Status) => ({
  statusId: SALE_STATE[order.status],
  statusName: order.status === 'refunding' ? '买家申请退款' : statusName(order),
})

/** The stored status for a number from the app, or "" for all. */
export const statusOfNumber = (side: 'buyer' | 'seller', number: string): string => {
  const numbers = side === 'buyer' ? ORDER_STATE : SALE_STATE
  const statuses = Object.keys(STATUS_NAMES) as OrderStatus[]
  return statuses.findLast((status) => String(numbers[status]) === number) ?? ''
}

/** The person who placed a tour or visa order, as `orders.contact` stores it. */
export interface OrderContact {
  yudingName: string
  yudingPhone: string
  yudingEmail: string
  yudingRemark: string
}

/** Fields of a tour or visa order for both sides. */
export function productOrder({ contact, ...order }: ListedOrder) {
  const { yudingName = '', yudingPhone = '' } = JSON.parse(contact) as Partial<OrderContact>
  return {
    id: order.id,
    productName: order.title ?? '',
    imgs: mediaUrls(order.imgs),
    chuxingTime: order.travel ?? '',
    renNum: order.qty,
    orderFee: toYuan(order.total),
    yudingName,
    yudingPhone,
  }
}

const BOOKING_TYPES: Partial<Record<OrderRow['kind'], number>> = {
  ticket: BOOKING_TYPE.ticket,
  signup: BOOKING_TYPE.signUp,
}

export const bookingType = (kind: OrderRow['kind']): number => BOOKING_TYPES[kind] ?? BOOKING_TYPE.booth

/** Status of a booth, ticket or sign-up. */
export function bookingStatus(
  { kind, status, used_at, eventDeletedAt, end_at }: Omit<ListedOrder, 'contact'>,
  now: number,
): string {
  if (status === 'refunded') return '已退票'
  if (status === 'cancelled') return '已失效'
  if (used_at !== null) return '已验票'
  if (eventDeletedAt !== null && !isOver({ end_at }, eventDeletedAt)) return '已取消'
  if (!isOver({ end_at }, now)) return '已预定'
  return kind === 'booth' ? '已结束' : '未验票'
}
