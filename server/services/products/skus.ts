import { toYuan } from '#shared/money'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { canSee, type ContentRow, visibleContent } from '../content/content'
import { KIND, PRODUCTS } from '../content/kinds'
import { factsOf } from './facts'
import { freeSeats } from './waitingList'

export interface SkuRow {
  id: number
  name: string | null
  item: string | null
  /** In fen. */
  price: number
  stock: number
}

/** The tour or visa service, if it is public and `me` may see it. */
export function productOnSale(context: Context, me: number, id: number): ContentRow {
  if (!canSee(context, me, id)) fail(404, '商品已下架或已删除')
  const product = visibleContent(context, me, id)
  return PRODUCTS.includes(product.kind) ? product : fail(404, '商品不存在或已删除')
}

/** The SKUs of a product, in its publisher's order. */
export function listSkus(context: Context, me: number, id: number) {
  const product = productOnSale(context, me, id)
  const left = seatsLeft(context, product)
  const free = freeSeats(context, product)
  return context.db
    .all<SkuRow>('SELECT * FROM skus WHERE content_id = ? AND gone = 0 ORDER BY place, id', id)
    .map(({ id, name, item, price, stock }) => ({
      id,
      name: name ?? '',
      item: item ?? '',
      fee: toYuan(price),
      stock: Math.min(stock, left),
      /** Regular seats; who books more is on the waiting list. Null: unlimited. */
      seats: Number.isFinite(free) ? free : null,
      limit: orderLimit(context, me, product),
    }))
}

/** Seats of a tour for its current dates: regular ones, waiting list, and how many of both are taken. */
export function seatsOf({ db }: Pick<Context, 'db'>, { id, data, start_at }: ContentRow) {
  const { maxnum, addnum } = factsOf({ data })
  const [total, waiting] = [Number(maxnum) || 0, Number(addnum) || 0]
  const taken = db.value(
    `SELECT ifnull(sum(qty), 0) FROM orders
     WHERE content_id = ? AND leaves_at IS ? AND kind = 'product' AND status NOT IN('cancelled', 'refunded')`,
    id,
    start_at,
  )!
  return { total, waiting, taken }
}

/** Each traveller needs a seat, whichever room they choose. A visa service has unlimited seats. */
export function seatsLeft(context: Pick<Context, 'db'>, product: ContentRow): number {
  const { total, waiting, taken } = seatsOf(context, product)
  return product.kind === KIND.groupTour && total ? Math.max(0, total + waiting - taken) : Infinity
}

/** Places in one order, or half of the free ones if that is more. */
const MAX_PLACES = 10
/** Unpaid places in several orders, or half of the free ones if that is more. */
const MAX_HELD_PLACES = 3

/** Prevents inventory hoarding: how many places of a product the user can order while others are unpaid. */
export function orderLimit(context: Pick<Context, 'db'>, me: number, product: ContentRow): number {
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
  const half = Math.floor(free / 2)
  return held ? Math.max(0, MAX_HELD_PLACES - held, half - held) : Math.max(MAX_PLACES, half)
}
