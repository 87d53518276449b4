import { maskCardNo } from '#shared/cardNumbers'
import { toYuan } from '#shared/money'
import { REFUND_HOURS } from '#shared/refunds'
import type { OrderTraveler } from '#shared/productOrder'
import type { ActivityRegistrant } from '#shared/signUp'
import type { Context } from '../../context'
import { mediaUrls } from '../../http/media'
import { type Paging, selectPage } from '../../http/paging'
import { fail } from '../../http/reply'
import { timeText } from '../../time'
import { PRODUCTS } from '../content/kinds'
import type { VisaFacts } from '../products/facts'
import { type ProductKind, productType } from '../products/lists'
import { paymentDeadline } from './dueOrders'
import { placeOf, timeOf } from './knownEvents'
import {
  bookingStatus,
  bookingType,
  buyerStatus,
  LISTED_ORDERS,
  type ListedOrder,
  NEWEST_FIRST,
  type OrderContact,
  productOrder,
  sellerStatus,
  statusOfNumber,
} from './records'
import { hasLateRefund } from './refundRights'
import { canReview } from './review'
import { type OrderRow, ownOrder, applyTransition, TRANSITIONS } from './transitions'

/**
 * Tours or visa services that the user has ordered, newest first. `status` is one of `ORDER_STATE`, or "".
 */
export function boughtOrders(context: Context, me: number, type: number, status: string, paging: Paging) {
  return selectPage(
    context.db,
    `${LISTED_ORDERS} WHERE o.buyer_id = :me AND o.kind = 'product' AND o.buyer_hid = 0
       AND c.kind = :kind AND :status IN('', o.status) ${NEWEST_FIRST}`,
    { me, kind: PRODUCTS[type - 1] ?? 0, status: statusOfNumber('buyer', status) },
    paging,
    (order: ListedOrder) => boughtOrder(order, context.now()),
  )
}

/** Number of the user's orders in the state "待出行". */
export const countPaidOrders = ({ db }: Context, me: number, kind: ProductKind): number =>
  db.value(
    `SELECT count(*) FROM orders o JOIN content c ON c.id = o.content_id
     WHERE o.buyer_id = ? AND o.kind = 'product' AND o.status = 'open' AND c.kind = ?`,
    me,
    kind,
  )!

const boughtOrder = (order: ListedOrder, now: number) => ({
  ...productOrder(order),
  ...buyerStatus(order),
  typeId: productType(order.content_kind),
  productId: order.content_id,
  skuName: order.sku_name ?? '',
  skuFee: toYuan(order.unit),
  gongyingshangId: order.seller_id,
  canReview: canReview(order),
  /** A refund can also be requested after the usual deadline, which ends shortly before the departure. */
  canRefundLate: isRefundable(order, now) && hasLateRefund(order, now),
  /** The seller's account is deleted or suspended, so the operator answers refund requests. */
  isSellerGone: order.isSellerGone === 1,
  /** The seller has refused the latest refund request. */
  isRefundRefused: order.status === 'open' && order.refused_at !== null,
})

const isRefundable = (order: ListedOrder, now: number): boolean =>
  order.status === 'open' || (order.status === 'done' && hasLateRefund(order, now))

export function orderDetail(context: Context, me: number, id: number) {
  ownOrder(context, me, id, 'either')
  const order = context.db.get<ListedOrder>(`${LISTED_ORDERS} WHERE o.id = ?`, id)!
  return {
    ...(JSON.parse(order.contact) as OrderContact),
    ...boughtOrder(order, context.now()),
    ...(order.seller_id === me && { statusName: sellerStatus(order).statusName }),
    orderNo: order.no,
    payBy: payBy(order, context.now()),
    travelers: JSON.parse(order.people) as OrderTraveler[],
    documents: (JSON.parse(order.documents ?? '[]') as VisaFacts['files']).map(requiredDocument),
  }
}

function payBy(order: OrderRow, now: number): string {
  const deadline = paymentDeadline(order)
  return order.status === 'unpaid' && deadline > now ? timeText(deadline) : ''
}

/** A document that the visa service required when it was ordered. Its sample picture may be gone. */
const requiredDocument = ({ filename, filetype, fileinfo, filenum }: VisaFacts['files'][number]) => ({
  filename,
  filetype,
  fileinfo,
  filenum,
})

export const cancelOrder = (context: Context, me: number, id: number): void =>
  applyTransition(context, ownOrder(context, me, id, 'buyer').id, 'cancel')

export function askRefund(context: Context, me: number, id: number): void {
  const { db, now } = context
  ownOrder(context, me, id, 'buyer')
  const order = db.get<ListedOrder>(`${LISTED_ORDERS} WHERE o.id = ?`, id)!
  if (!isRefundable(order, now())) fail(409, TRANSITIONS.askRefund.refusal)
  if (order.refundUntil <= now()) fail(409, `出行前${REFUND_HOURS}小时内不可取消`)
  db.transaction(() => {
    applyTransition(context, id, 'askRefund')
    db.run('UPDATE orders SET owed = ? WHERE id = ?', Number(isOwed(order, now())), id)
  })
}

/**
 * Whether the tour or service doesn't take place for the buyer, so that the seller can't refuse the refund. Decided at the
 * request: otherwise, sellers could change the dates back first. A deadline of 9e15 means that there is none. For a suspended
 * seller, `resumeOrders` decides.
 */
const isOwed = (
  { refundUntil, calledOff, waiting, qty, first_departure }: ListedOrder,
  now: number,
): boolean => (refundUntil === 9e15 && calledOff !== 'suspended') || waiting === qty || first_departure > now

/** Removes an order from the buyer's list only. */
export function hideOrder(context: Context, me: number, id: number): void {
  const { status } = ownOrder(context, me, id, 'buyer')
  if (status === 'unpaid' || status === 'open') fail(409, '请先取消订单或申请退款')
  hide(context, id)
}

const BOOKINGS: OrderRow['kind'][] = ['booth', 'ticket']

/** Booths or tickets that the user has booked at exhibitions, newest first. */
export function bookings(context: Context, me: number, type: number, paging: Paging) {
  return selectPage(
    context.db,
    `${LISTED_ORDERS} WHERE o.buyer_id = :me AND o.kind = :kind AND o.buyer_hid = 0 ${NEWEST_FIRST}`,
    { me, kind: BOOKINGS[type - 1] ?? '' },
    paging,
    (order: ListedOrder) => booking(order, context.now()),
  )
}

/** The ends of identity numbers are enough at the entrance, so the rest isn't sent. */
const withMaskedNumber = <Person extends { cardNo?: string }>(person: Person): Person => ({
  ...person,
  cardNo: maskCardNo(person.cardNo),
})

const booking = ({ contact, ...order }: ListedOrder, now: number) => ({
  ...withMaskedNumber(JSON.parse(contact) as BookingContact),
  id: order.id,
  typeId: bookingType(order.kind),
  title: order.title ?? '',
  lordId: order.content_id,
  lordImg: mediaUrls(order.imgs),
  addTime: timeText(order.created_at),
  statusName: bookingStatus(order, now),
  /** When and where the event takes place, as its guests know it. */
  eventTime: timeOf({ ...order, kind: order.content_kind }),
  place: placeOf(order),
  fee: toYuan(order.total),
  gongyingshangId: order.seller_id,
  canReview: canReview(order),
})

/** Details of a booking for buyer and seller, or of a sign-up for an activity. */
export function bookingDetail(context: Context, me: number, id: number) {
  ownOrder(context, me, id, 'either', [...BOOKINGS, 'signup'])
  const row = context.db.get<ListedOrder>(`${LISTED_ORDERS} WHERE o.id = ?`, id)!
  const people = JSON.parse(row.people) as (BookedVisitor | ActivityRegistrant)[]
  return { ...booking(row, context.now()), visitors: people.map(visitorOf).map(withMaskedNumber) }
}

interface BookedVisitor {
  comName: string
  lxrName: string
  lxrPhone: string
  email: string
  cardType: string
  cardNo: string
}

interface BookingContact extends BookedVisitor {
  /** Type and area of a booth. */
  zhanType?: string
  zhanMianJi?: string
}

/** Sign-ups for activities store other field names, and fewer fields. */
const visitorOf = (person: BookedVisitor | ActivityRegistrant): BookedVisitor =>
  'name' in person
    ? {
        comName: '',
        lxrName: person.name,
        lxrPhone: person.phone,
        email: '',
        cardType: person.certType,
        cardNo: person.certNo,
      }
    : person

export function hideBooking(context: Context, me: number, id: number): void {
  ownOrder(context, me, id, 'buyer', BOOKINGS)
  hide(context, id)
}

const hide = ({ db }: Context, id: number): void =>
  void db.run('UPDATE orders SET buyer_hid = 1 WHERE id = ?', id)
