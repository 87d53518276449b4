import { toYuan } from '#shared/money'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { canSee, type ContentRow, visibleContent } from '../content/content'
import { KIND, PRODUCTS } from '../content/kinds'
import { factsOf } from './facts'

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
  const left = seatsLeft(context, productOnSale(context, me, id))
  return context.db
    .all<SkuRow>('SELECT * FROM skus WHERE content_id = ? AND gone = 0 ORDER BY place, id', id)
    .map(({ id, name, item, price, stock }) => ({
      id,
      name: name ?? '',
      item: item ?? '',
      fee: toYuan(price),
      stock: Math.min(stock, left),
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
