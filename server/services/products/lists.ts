/*
 * Finds products for the different lists and turns them into the records that the app shows.
 * Recommended, newest and similar products start as a capped, sorted query for ids, which
 * `listIds` pages for the viewer; a seller's products come from `publishedBy` instead. In both
 * cases the records are loaded only afterwards, by `productsOf`, for the ids that remain. That
 * function keeps the order of the ids, so sorting is decided solely by the first query.
 */
import { PRODUCT_TYPE } from '#shared/kinds'
import { toYuan } from '#shared/money'
import type { Context } from '../../context'
import { mediaUrl, mediaUrls } from '../../http/media'
import { MAX_ROWS, type Page, type Paging } from '../../http/paging'
import { firstPicture } from '../content/content'
import { KIND, PRODUCTS } from '../content/kinds'
import { listIds } from '../content/listing'
import { publishedBy } from '../content/works'
import { NOT_LEFT } from '../orders/periods'

export type ProductKind = typeof KIND.groupTour | typeof KIND.visa

/**
 * `price` isn't a column of the product but the result of `LOWEST_PRICE`: in fen, and null if no
 * SKU is left.
 */
interface ProductRow {
  id: number
  kind: ProductKind
  title: string
  imgs: string
  sold: number
  price: number | null
}

const MAX_SIMILAR = 6

/** SQL condition: public products, without tours that have left. */
const ON_SALE = `kind IN(${PRODUCTS}) AND public = 1 AND ${NOT_LEFT}`

/**
 * SQLite refuses the statement if it can't use the index named by `INDEXED BY`, so index and
 * conditions must be changed together. `NOT_LEFT` needs the parameter `:now`, which callers have
 * to bind.
 */
const BY_SALES = `FROM content INDEXED BY products_sold WHERE ${ON_SALE}`

/** SQL expression: the lowest price of the product "c", in fen. */
export const LOWEST_PRICE = '(SELECT min(price) FROM skus WHERE content_id = c.id AND gone = 0)'

export const productType = (kind: ProductKind): number =>
  kind === KIND.visa ? PRODUCT_TYPE.visa : PRODUCT_TYPE.groupTour

/** Tours and visa services, best-selling first. */
export function recommendProducts(context: Context, me: number, paging: Paging): Page<ProductItem> {
  // The second sort key gives products with equal sales a fixed order, so they don't swap places
  // between pages.
  const best = `SELECT id ${BY_SALES} ORDER BY sold DESC, id LIMIT ${MAX_ROWS}`
  const ids = context.db.column(best, { now: context.now() })
  return listProducts(context, me, ids, paging)
}

/** Products of one kind, newest first. */
export function newestProducts(context: Context, me: number, kind: ProductKind, paging: Paging) {
  const newest = `SELECT id FROM content INDEXED BY products_newest WHERE ${ON_SALE} AND kind = :kind
    ORDER BY published_at DESC, id DESC LIMIT ${MAX_ROWS}`
  return listProducts(context, me, context.db.column(newest, { kind, now: context.now() }), paging)
}

/** Products that a user sells. `type`: 1 group tour, 2 visa service, 0 both. */
export function productsBy(
  context: Context,
  me: number,
  userId: number,
  type: number,
  paging: Paging,
): Page<ProductItem> {
  // With `type` 0 both kinds pass. A number that belongs to neither kind leaves an empty list.
  const kinds = PRODUCTS.filter((kind) => !type || productType(kind as ProductKind) === type)
  const { list, ...page } = publishedBy(context, me, userId, kinds, paging)
  return { ...page, list: productsOf(context, list) }
}

export function similarProducts(
  context: Context,
  me: number,
  { id, kind }: Pick<ProductRow, 'id' | 'kind'>,
): ProductItem[] {
  // Reads 24 candidates for 6 places, which leaves a reserve in case `listIds` drops some for this
  // viewer.
  const best = `SELECT id ${BY_SALES} AND kind = :kind AND id <> :id ORDER BY sold DESC, id LIMIT ${MAX_SIMILAR * 4}`
  const ids = context.db.column(best, { kind, id, now: context.now() })
  return listProducts(context, me, ids, { page: 1, size: MAX_SIMILAR, offset: 0 }).list
}

/**
 * `list` holds ids at first and is replaced by records; the other paging fields are passed on
 * unchanged.
 */
function listProducts(context: Context, me: number, ids: number[], paging: Paging): Page<ProductItem> {
  const { list, ...page } = listIds(context, me, ids, paging)
  return { ...page, list: productsOf(context, list) }
}

/** Products as list records, in the order of `ids`. */
export function productsOf({ db }: Context, ids: number[]): ProductItem[] {
  // The ids travel as one JSON parameter, so the statement is the same for any number of them. The
  // key in `json_each` is the array index: for [7, 3], product 7 has key 0 and comes first. An id
  // without a row is left out, and an empty list gives no records. `LOWEST_PRICE` depends on the
  // alias `c`.
  const rows = db.all<ProductRow>(
    `SELECT c.id, c.kind, c.title, c.imgs, c.sold, ${LOWEST_PRICE} AS price
     FROM json_each(?) listed JOIN content c ON c.id = listed.value ORDER BY listed.key`,
    JSON.stringify(ids),
  )
  return rows.map(productItem)
}

export type ProductItem = ReturnType<typeof productItem>

/**
 * A product without a remaining SKU shows a fee of 0. `sales` and `yishou` carry the same number.
 */
const productItem = (row: ProductRow) => ({
  id: row.id,
  typeid: productType(row.kind),
  type: row.kind === KIND.visa ? ('visa' as const) : ('group' as const),
  name: row.title,
  imgs: mediaUrls(row.imgs),
  cover: mediaUrl(firstPicture(row)),
  fee: toYuan(row.price ?? 0),
  sales: row.sold,
  yishou: row.sold,
})
