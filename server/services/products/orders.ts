/*
 * Places orders for tours and visa services, from reading the sent fields to notifying both sides.
 * `createOrder` checks the head count, releases overdue orders, and then does everything else in
 * one transaction: it compares the offer with what the buyer saw, takes the stock, stores the
 * order and adds the notices. Each refusal is thrown by `fail`, so later steps can rely on the
 * earlier checks. Amounts are calculated and stored in fen and become yuan only for texts and
 * replies.
 */
import { NOTICE } from '#shared/messages'
import { toYuan } from '#shared/money'
import {
  type Booker,
  emptyBooker,
  emptyTraveler,
  limitError,
  MAX_TRAVELERS,
  ORDER_LIMITS,
  orderError,
  stockError,
  type OrderTraveler,
} from '#shared/productOrder'
import type { Context } from '../../context'
import { readForm } from '../../http/input'
import { fail } from '../../http/reply'
import { findUser } from '../accounts/users'
import { type ContentRow, firstPicture } from '../content/content'
import { KIND } from '../content/kinds'
import { named, noticeTexts, titled } from '../noticeTexts'
import { addNotice, type NewNotice } from '../notices'
import { orderNumber } from '../orders/number'
import { hasLeft } from '../orders/periods'
import { refuseChangedPrice, refuseChangedTime, requireExistingSeller } from '../orders/changedOffers'
import { processDueOrders } from '../orders/dueOrders'
import type { OrderContact } from '../orders/records'
import { settings } from '../../settings'
import { factsOf } from './facts'
import { orderLimit, productOnSale, seatsLeft, type SkuRow } from './skus'
import { freeSeats } from './waitingList'

/**
 * `people` and `travelers` arrive separately and must agree; `createOrder` refuses the order
 * otherwise.
 */
export interface NewOrder {
  productId: number
  skuId: number
  people: number
  travelers: OrderTraveler[]
  booker: Booker
  /** The total that the app showed, in yuan. */
  shownFee?: number
  /** The tour dates that the app showed, or "". */
  shownDates: string
}

/** Creates an unpaid order, which reserves the places at the current price. */
export function createOrder(context: Context, me: number, order: NewOrder) {
  const { people, travelers, booker } = order
  // NaN or a fraction would pass this range check, but can't equal the length of a list and so
  // fails on the next line.
  if (people < 1 || people > MAX_TRAVELERS) fail(400, `单次可预订1至${MAX_TRAVELERS}人`)
  if (travelers.length !== people) fail(400, '出行人信息与人数不符')

  processDueOrders(context) // frees the places of orders that were not paid in time
  return context.db.transaction(() => {
    // The product is read again inside the transaction, so that checks and writes see the same
    // state.
    const product = productOnSale(context, me, order.productId)
    requireExistingSeller(context, product.user_id)
    refuseInvalid(orderError(travelers, booker, product.kind === KIND.groupTour)?.text)
    if (hasLeft(product.start_at, context.now())) fail(409, '该展团已出发，无法预订')

    // A product without stored dates counts as "", the same value that the app sends when it
    // showed none.
    refuseChangedTime(order.shownDates, factsOf(product).groupchuxingtime ?? '')
    // The price is compared after the stock was reduced, so a refusal there relies on the
    // transaction to undo the reduction. Note the units: `shownFee` is in yuan, the computed total
    // in fen.
    const sku = takeStock(context, me, product, order)
    refuseChangedPrice(order.shownFee, sku.price * people)
    return addOrder(context, me, product, sku, order)
  })
}

function takeStock(context: Context, me: number, product: ContentRow, { skuId, people }: NewOrder): SkuRow {
  const { db } = context
  // Also requires that the SKU belongs to this product, since both ids come from the request.
  const ofProduct = 'SELECT * FROM skus WHERE id = ? AND content_id = ? AND gone = 0'
  const sku = db.get<SkuRow>(ofProduct, skuId, product.id) ?? fail(409, '所选规格已变更，请返回重新选择')
  // Two limits apply: the stock of the SKU and the seats left in the whole product. With a stock
  // of 5 but 3 seats left, a party of 4 is measured against 3.
  refuseInvalid(stockError(Math.min(sku.stock, seatsLeft(context, product)), people))
  refuseInvalid(limitError(orderLimit(context, me, product), people))

  // The statement has no lower bound of its own, so it must stay behind the checks above. The
  // returned row was read earlier and still has the old `stock`.
  db.run('UPDATE skus SET stock = stock - ? WHERE id = ?', people, skuId)
  return sku
}

function refuseInvalid(error: string | undefined): void {
  if (error) fail(409, error)
}

function addOrder(context: Context, me: number, product: ContentRow, sku: SkuRow, order: NewOrder) {
  const { db, now } = context
  const { people, travelers, booker } = order
  const no = orderNumber()
  const total = sku.price * people
  // Counted before the insert, so that the order can't count itself. If 4 people book and 3 seats
  // are free, 1 of them waits.
  const waiting = Math.max(0, people - freeSeats(context, product))
  // Title, SKU name, unit price and documents are copied, so the order keeps what was agreed when
  // the seller later edits the product. `filter(Boolean)` avoids a dangling separator for a SKU
  // without `item`.
  const orderId = db.insert('orders', {
    no,
    kind: 'product',
    buyer_id: me,
    seller_id: product.user_id,
    content_id: product.id,
    sku_id: sku.id,
    title: product.title,
    sku_name: [sku.name, sku.item].filter(Boolean).join(' · '),
    qty: people,
    waiting,
    documents: factsOf(product).files ?? null,
    unit: sku.price,
    total,
    status: 'unpaid',
    people: travelers,
    contact: {
      yudingName: booker.name,
      yudingPhone: booker.phone,
      yudingEmail: booker.email,
      yudingRemark: booker.remark,
    } satisfies OrderContact,
    created_at: now(),
  })
  notifyOrdered(context, me, product, { no, orderId, yuan: toYuan(total), people, waiting })
  return { orderno: no, orderId, orderfee: toYuan(total) }
}

/**
 * `yuan` is the total for all people, already converted from fen.
 */
interface PlacedOrder {
  no: string
  orderId: number
  yuan: number
  people: number
  waiting: number
}

/** Payment happens outside the app: tells both sides how, until when, and by which number it is recognised. */
function notifyOrdered(
  context: Context,
  me: number,
  product: ContentRow,
  { no, orderId, yuan, people, waiting }: PlacedOrder,
): void {
  const hours = `${settings.payWithinHours}小时内`
  // The `!` relies on `requireExistingSeller`, which `createOrder` calls first.
  const merchant = named(findUser(context.db, product.user_id)!.nickname)
  const { email } = settings.operator
  const notice = {
    type: NOTICE.system,
    title: '订单通知' as const,
    link: `/pages/create/orderinfo?orderId=${orderId}`,
    img: firstPicture(product),
  }
  const toBuyer: NewNotice = {
    ...notice,
    user_id: me,
    content:
      `${titled(product.title)}下单成功，订单号${no}${waiting ? `，其中${waiting}人补位，未补上可申请退款` : ''}。` +
      `请在${hours}联系商家${merchant}付款¥${yuan}并告知订单号，商家确认收款后订单生效`,
  }
  // The bracketed parts vanish when nobody waits or no operator email is set.
  const toSeller: NewNotice = {
    ...notice,
    user_id: product.user_id,
    actor_id: me,
    content:
      `${noticeTexts.ordered(product.title, people)}${waiting ? `（${waiting}人补位）` : ''}，订单号${no}。` +
      `买家将在${hours}向您付款¥${yuan}，收款后请凭订单号联系平台${email && `（${email}）`}确认`,
  }
  for (const each of [toBuyer, toSeller]) addNotice(context, each, { isEssential: true })
  // Only the seller gets a push frame; the buyer learns the result from the reply.
  context.pushFrame(product.user_id, { type: 'order' })
}

/** Phone numbers are never cut to a length: a part of one may be another person's number. */
const LIMITS = { ...ORDER_LIMITS, phone: Infinity }

/** Reads the travellers by the field names that the app sends. */
export const readTravelers = (sent: unknown): OrderTraveler[] =>
  (Array.isArray(sent) ? sent : []).slice(0, MAX_TRAVELERS + 1).map((one: Record<string, unknown> | null) => {
    // The slice above keeps one entry more than allowed. Cut to exactly `MAX_TRAVELERS`, an
    // overlong list could match `people` and lose travellers unnoticed; with the extra one,
    // `createOrder` refuses it. A null entry is read as an empty object.
    const { cardtype: cardType, cardno: cardNo, ...same } = one ?? {}
    return readForm(emptyTraveler(), { ...same, cardType, cardNo }, LIMITS)
  })

export function readBooker(sent: Record<string, unknown>): Booker {
  // Picks out just these four fields and renames them to those of `Booker`; whatever else was sent
  // is ignored.
  const { yudingname: name, yudingphone: phone, yudingemail: email, yudingremark: remark } = sent
  return readForm(emptyBooker(), { name, phone, email, remark }, LIMITS)
}
