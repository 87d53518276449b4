import { NOTICE } from '#shared/messages'
import { toYuan } from '#shared/money'
import {
  type Booker,
  emptyBooker,
  emptyTraveler,
  MAX_TRAVELERS,
  ORDER_LIMITS,
  orderError,
  stockError,
  type OrderTraveler,
} from '#shared/productOrder'
import type { Context } from '../../context'
import { readForm } from '../../http/input'
import { fail } from '../../http/reply'
import { type ContentRow, firstPicture, linkToContent } from '../content/content'
import { KIND } from '../content/kinds'
import { noticeTexts } from '../noticeTexts'
import { addNotice, type NewNotice } from '../notices'
import { orderNumber } from '../orders/number'
import { refuseChangedPrice, refuseChangedTime } from '../orders/changedOffers'
import { requireExistingSeller } from '../orders/seller'
import { processDueOrders } from '../orders/dueOrders'
import { factsOf } from './facts'
import { departedAt } from './lists'
import { productOnSale, seatsLeft, type SkuRow } from './skus'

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
  if (people < 1 || people > MAX_TRAVELERS) fail(400, `单次可预订1至${MAX_TRAVELERS}人`)
  if (travelers.length !== people) fail(400, '出行人信息与人数不符')

  processDueOrders(context) // frees the places of orders that were not paid in time
  return context.db.transaction(() => {
    const product = productOnSale(context, me, order.productId)
    requireExistingSeller(context, product.user_id)
    refuseInvalid(orderError(travelers, booker, product.kind === KIND.groupTour)?.text)
    if ((departedAt(product) ?? Infinity) <= context.now()) fail(409, '该展团已出发，无法预订')

    refuseChangedTime(order.shownDates, factsOf(product).groupchuxingtime ?? '')
    const sku = takeStock(context, me, product, order)
    refuseChangedPrice(order.shownFee, sku.price * people)
    return addOrder(context, me, product, sku, order)
  })
}

function takeStock(context: Context, me: number, product: ContentRow, { skuId, people }: NewOrder): SkuRow {
  const { db } = context
  const ofProduct = 'SELECT * FROM skus WHERE id = ? AND content_id = ? AND gone = 0'
  const sku = db.get<SkuRow>(ofProduct, skuId, product.id) ?? fail(409, '所选规格已变更，请返回重新选择')
  refuseInvalid(stockError(Math.min(sku.stock, seatsLeft(context, product)), people))
  refuseHoarding(context, me, product, people)

  db.run('UPDATE skus SET stock = stock - ? WHERE id = ?', people, skuId)
  return sku
}

/** A user may always hold this many unpaid places, or half of the free ones if that is more. */
const MIN_HOLDABLE_PLACES = 3

/** Prevents inventory hoarding: limits how many places of a product a user can hold with unpaid orders. */
function refuseHoarding(context: Context, me: number, product: ContentRow, people: number): void {
  const { db } = context
  const held = db.value(
    `SELECT ifnull(sum(qty), 0) FROM orders
     WHERE buyer_id = ? AND kind = 'product' AND content_id = ? AND leaves_at IS ? AND status = 'unpaid'`,
    me,
    product.id,
    product.start_at,
  )!
  const stock = db.value(
    'SELECT ifnull(sum(stock), 0) FROM skus WHERE content_id = ? AND gone = 0',
    product.id,
  )!
  const free = Math.min(stock, seatsLeft(context, product)) + held
  const limit = Math.max(MIN_HOLDABLE_PLACES, Math.floor(free / 2))
  if (held + people > limit) fail(409, `未支付的名额最多保留${limit}个，请先支付已有订单或减少数量`)
}

function refuseInvalid(error: string | undefined): void {
  if (error) fail(409, error)
}

function addOrder(context: Context, me: number, product: ContentRow, sku: SkuRow, order: NewOrder) {
  const { db, now } = context
  const { people, travelers, booker } = order
  const no = orderNumber()
  const total = sku.price * people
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
    unit: sku.price,
    total,
    status: 'unpaid',
    people: travelers,
    contact: {
      yudingName: booker.name,
      yudingPhone: booker.phone,
      yudingEmail: booker.email,
      yudingRemark: booker.remark,
    },
    created_at: now(),
  })
  const notice: NewNotice = {
    user_id: product.user_id,
    type: NOTICE.system,
    title: '订单通知',
    actor_id: me,
    content: noticeTexts.ordered(product.title, people),
    link: linkToContent(product),
    img: firstPicture(product),
  }
  addNotice(context, notice, { isEssential: true })
  context.pushFrame(product.user_id, { type: 'order' })
  return { orderno: no, orderId, orderfee: toYuan(total) }
}

/** Phone numbers are never cut to a length: a part of one may be another person's number. */
const LIMITS = { ...ORDER_LIMITS, phone: Infinity }

/** Reads the travellers by the field names that the app sends. */
export const readTravelers = (sent: unknown): OrderTraveler[] =>
  (Array.isArray(sent) ? sent : []).slice(0, MAX_TRAVELERS + 1).map((one: Record<string, unknown> | null) => {
    const { cardtype: cardType, cardno: cardNo, ...same } = one ?? {}
    return readForm(emptyTraveler(), { ...same, cardType, cardNo }, LIMITS)
  })

export function readBooker(sent: Record<string, unknown>): Booker {
  const { yudingname: name, yudingphone: phone, yudingemail: email, yudingremark: remark } = sent
  return readForm(emptyBooker(), { name, phone, email, remark }, LIMITS)
}
