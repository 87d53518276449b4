import { htmlToText } from '#shared/htmlText'
import { toFen, toYuan } from '#shared/money'
import { PRODUCT_STATE as STATE } from '#shared/states'
import type { Context } from '../../context'
import { fileKeysIn } from '../../db/fileKeys'
import { resolveHtmlMedia, mediaUrl, mediaUrls } from '../../http/media'
import { fail } from '../../http/reply'
import type { Save } from '../../http/saves'
import { dateText, keepWallTime } from '../../time'
import { CHOICE } from '../choices'
import { cleanHtml } from '../content/cleanHtml'
import { type ContentRow, firstPicture, linkToContent } from '../content/content'
import { hasSameText } from '../content/legacySaves'
import { KIND, PRODUCTS } from '../content/kinds'
import { completePublication } from '../content/publishing'
import { removeOwnEntry } from '../content/removal'
import { type ReplacedEntry, saveWithVersionCheck } from '../content/saves'
import { updateBookings } from '../orders/movedEvents'
import { NOT_LEFT } from '../orders/periods'
import { sentPictures } from '../files/files'
import { noticeTexts } from '../noticeTexts'
import { notifyReviewed } from '../notices'
import { settings } from '../../settings'
import { timeZoneFromText } from '../timeZones'
import { factsOf, type TourFacts, type VisaFacts } from './facts'
import type { ProductKind } from './lists'
import { fillFreeSeats } from './waitingList'

const ON_SALE = '商品已上架，请先下架后再修改'
const INCOMPLETE = '请填写标题和至少一个完整规格'
const UNPRICED = '每个规格都需要大于0的价格和数量'

export interface ProductSpec {
  /** Name of a package, or place of departure. */
  name: string
  /** Room type of a tour. */
  item: string
  yuan: number
  stock: number
}

export interface ProductForm {
  /** True requests a review, false only saves the form. */
  isSubmitted: boolean
  name: string
  info: string
  imgs: string
  countryId: number
  specs: ProductSpec[]
  facts: TourFacts | VisaFacts
  startAt: number | null
  endAt: number | null
  /** `stockAt` of the stored product from which the form was filled; undefined from older apps. */
  stockAt?: number
}

/** Saves a product from its form, and returns its id and new status. */
export function saveProduct(
  context: Context,
  me: number,
  kind: ProductKind,
  save: Save,
  form: ProductForm,
): { id: number; statusid: number } {
  const specs = form.specs.filter((spec) => Object.values(spec).some(Boolean))
  const id = saveWithVersionCheck(context, me, save, {
    kind,
    read: () => ({ columns: columnsOf(context, form, specs) }),
    write({ columns }, before) {
      const { db, now } = context
      // Older apps don't send `over`. After a lost reply, they repeat a save of a product that is now on sale.
      const isLegacyRetry = !save.over && before?.public && !before.authorKnowsIsPublic
      if (isLegacyRetry) return hasSameText(before, columns) ? before.id : fail(409, ON_SALE)

      const { groupchuxingtime }: Partial<TourFacts> = form.facts // always stored, to match the date columns
      const facts = { ...JSON.parse(before?.data ?? '{}'), ...save.pickSent(form.facts), groupchuxingtime }
      const status = statusAfter(before, form.isSubmitted)
      const row = { ...columns, status, data: JSON.stringify(facts) }
      const id = before?.id ?? db.insert('content', { ...row, kind, user_id: me, created_at: now() })
      const changes = Object.keys(row).map((column) => `${column} = :${column}`)
      if (before) db.run(`UPDATE content SET ${changes.join()} WHERE id = :id`, { ...row, id })
      if (before) updateDepartures(context, before, columns)
      if (before) updateBookings(context, before)
      saveSpecs(context, id, specs, form)
      if (form.isSubmitted) refuseUnsellable(context, id)
      if (form.isSubmitted && settings.autoReview) approveProduct(context, id)
      return id
    },
  })
  return { id, statusid: ownProduct(context, me, id).status }
}

function columnsOf(context: Context, form: ProductForm, specs: ProductSpec[]) {
  if (form.isSubmitted && (!form.name || !specs.length)) fail(400, INCOMPLETE)
  // Otherwise paid orders would be marked as done before the tour starts.
  if (form.endAt !== null && form.endAt < (form.startAt ?? Infinity)) fail(400, '结束日期不能早于开始日期')
  const zone = timeZoneFromText(context, specs[0]?.name ?? '') // the place of departure, not the destination
  return {
    title: form.name,
    body: cleanHtml(context, form.info),
    imgs: sentPictures(context, form.imgs).join(';'),
    region_id:
      context.db.value('SELECT id FROM dics WHERE id = ? AND type = ?', form.countryId, CHOICE.region) ??
      null,
    start_at: keepWallTime(form.startAt, null, zone),
    end_at: keepWallTime(form.endAt, null, zone),
    zone,
    price: specs.length ? Math.min(...specs.map(({ yuan }) => toFen(yuan))) : null,
  }
}

type Dates = Pick<ContentRow, 'start_at' | 'zone'>

/**
 * Orders belong to a departure by its time. If the tour keeps its day but gets another time zone, the new
 * time is also stored in its orders.
 */
function updateDepartures({ db }: Context, before: ContentRow, after: Dates): void {
  const dayOf = ({ start_at, zone }: Dates): string => dateText(start_at, zone)
  if (before.start_at === after.start_at || dayOf(before) !== dayOf(after)) return
  db.run(
    `UPDATE orders SET leaves_at = :leaves, returns_at = same_time(returns_at, :from, :to)
     WHERE content_id = :id AND kind = 'product' AND leaves_at = :left`,
    { id: before.id, leaves: after.start_at, left: before.start_at, from: before.zone, to: after.zone },
  )
}

/** The status that a product returns to from review or sale. */
const WITHDRAWN_STATUS: Record<number, number> = {
  [STATE.inReview]: STATE.draft,
  [STATE.offlineInReview]: STATE.offline,
  [STATE.public]: STATE.draft,
}

/** If the author doesn't know that the product is in review or on sale, saving withdraws it. */
function statusAfter(before: ReplacedEntry | undefined, isSubmitted: boolean): number {
  const { status = STATE.draft, authorKnowsIsPublic } = before ?? {}
  if (authorKnowsIsPublic)
    fail(409, status === STATE.public ? ON_SALE : '商品正在审核中，请先撤回审核后再修改')
  const kept = WITHDRAWN_STATUS[status] ?? status
  if (!isSubmitted) return kept
  return kept === STATE.offline ? STATE.offlineInReview : STATE.inReview
}

/**
 * Removed SKUs are only hidden, since orders refer to them. The others keep their id.
 * When the product is submitted, new SKUs must be in stock.
 */
function saveSpecs(
  context: Context,
  contentId: number,
  specs: ProductSpec[],
  { isSubmitted, stockAt }: ProductForm,
): void {
  const { db } = context
  const existing = db.all<{ id: number; name: string | null; item: string | null }>(
    'SELECT id, name, item FROM skus WHERE content_id = ? ORDER BY gone, id',
    contentId,
  )
  db.run('UPDATE skus SET gone = 1 WHERE content_id = ?', contentId)
  for (const [place, { name, item, yuan, stock }] of specs.entries()) {
    const index = existing.findIndex((sku) => sku.name === name && (sku.item ?? '') === item)
    const [same] = index < 0 ? [] : existing.splice(index, 1)
    const price = toFen(yuan)
    const change = 'UPDATE skus SET price = ?, stock = ?, place = ?, gone = 0 WHERE id = ?'
    const returned = same && stockAt !== undefined ? returnedSince(context, same.id, stockAt) : 0
    if (same) db.run(change, price, Math.max(0, stock + returned), place, same.id)
    else if (isSubmitted && !stock) fail(400, UNPRICED)
    else db.insert('skus', { content_id: contentId, name, item: item || null, price, stock, place })
  }
}

/** When orders last changed the stock of a product, or 0. */
const lastStockChange = ({ db }: Context, contentId: number): number =>
  db.value(
    `SELECT ifnull(max(max(created_at, ifnull(changed_at, 0))), 0) FROM orders
     WHERE content_id = ? AND kind = 'product'`,
    contentId,
  )!

/** SQL condition: the order "o" held its places at ":since". If it expired and was paid late, they were free in between. */
const HELD_THEN = `(o.created_at <= :since
  AND (o.freed_at IS NULL OR o.freed_at > :since OR ifnull(o.revived_at <= :since, 0)))`

/**
 * By how much orders have changed the stock since `since`: the form shows the stock of that time. Orders for other dates
 * don't count.
 */
const returnedSince = ({ db }: Context, skuId: number, since: number): number =>
  db.value(
    `SELECT ifnull(sum(o.qty * (${HELD_THEN} - (o.status NOT IN('cancelled', 'refunded')))), 0)
     FROM skus s JOIN orders o ON o.content_id = s.content_id AND o.kind = 'product' AND o.sku_id = s.id
       JOIN content c ON c.id = s.content_id
     WHERE s.id = :skuId AND o.leaves_at IS c.start_at AND max(o.created_at, ifnull(o.changed_at, 0)) > :since`,
    { skuId, since },
  )!

/**
 * A SKU without a price would be sold for 0 yuan, and nobody could order a tour that has left. Only products that were on
 * sale before may be sold out or past.
 */
function refuseUnsellable({ db, now }: Pick<Context, 'db' | 'now'>, id: number): void {
  const isPast = `SELECT 1 FROM content WHERE id = :id AND published_at IS NULL AND NOT ${NOT_LEFT}`
  if (db.value(isPast, { id, now: now() })) fail(400, '出行日期已过，请重新选择', 'dates')

  const isUnpriced = db.value(
    `SELECT 1 FROM skus JOIN content ON content.id = content_id
     WHERE content_id = ? AND gone = 0 AND (skus.price <= 0 OR stock <= 0 AND published_at IS NULL)`,
    id,
  )
  if (isUnpriced) fail(400, UNPRICED)
}

const ownProduct = ({ db }: Context, me: number, id: number, kind?: ProductKind): ContentRow =>
  db.get<ContentRow>(
    `SELECT * FROM content WHERE id = ? AND user_id = ? AND deleted_at IS NULL AND kind IN(${kind ?? PRODUCTS})`,
    id,
    me,
  ) ?? fail(404, '商品不存在或已删除')

const specsOf = (db: Context['db'], contentId: number) =>
  db.all<{ name: string; item: string | null; price: number; stock: number }>(
    'SELECT name, item, price, stock FROM skus WHERE content_id = ? AND gone = 0 ORDER BY place, id',
    contentId,
  )

/** A product's data for its seller's form. */
export function productForm(context: Context, me: number, kind: ProductKind, id: number) {
  const { db } = context
  const row = ownProduct(context, me, id, kind)
  const facts = factsOf(row)
  const region = db.get<{ id: number; name: string; parentId: number; parentName: string }>(
    `SELECT d.id, d.name, p.id AS parentId, p.name AS parentName FROM dics d LEFT JOIN dics p ON p.id = d.parent_id
     WHERE d.id = ?`,
    row.region_id,
  )
  return {
    ...facts,
    ...(facts.files && { files: facts.files.map((file) => ({ ...file, feidemo: mediaUrl(file.feidemo) })) }),
    id,
    version: row.client_id,
    statusid: row.status,
    statusremark: row.remark ?? '',
    wasOnSale: row.published_at !== null,
    stockAt: lastStockChange(context, id),
    name: row.title,
    info: resolveHtmlMedia(row.body),
    imgs: mediaUrls(row.imgs),
    diqu: region?.parentId ?? '',
    diquname: region?.parentName ?? '',
    guojia: region?.id ?? '',
    guojianame: region?.name ?? '',
    specs: specsOf(db, id).map(({ name, item, price, stock }) => ({
      ...(kind === KIND.visa ? { packageType: name } : { departure: name, roomType: item ?? '' }),
      price: toYuan(price),
      quantity: stock,
    })),
  }
}

interface StatusChange {
  statusId: number
}

/** Changes a product's status to the one that `nextStatuses` has for the current status. */
function changeStatus(
  context: Context,
  me: number,
  id: number,
  nextStatuses: Record<number, number>,
  refusal: string,
): StatusChange {
  const { status } = ownProduct(context, me, id)
  const next = nextStatuses[status] ?? fail(409, refusal)
  context.db.run('UPDATE content SET status = ? WHERE id = ?', next, id)
  return { statusId: next }
}

export function submitProduct(context: Context, me: number, id: number): StatusChange {
  const { title } = ownProduct(context, me, id)
  const hasSpecs = context.db.value('SELECT 1 FROM skus WHERE content_id = ? AND gone = 0', id)
  if (!title || !hasSpecs) fail(400, INCOMPLETE)
  refuseUnsellable(context, id)
  return context.db.transaction(() => {
    const nextStatuses = {
      [STATE.draft]: STATE.inReview,
      [STATE.rejected]: STATE.inReview,
      [STATE.offline]: STATE.offlineInReview,
    }
    const moved = changeStatus(context, me, id, nextStatuses, '商品已上架或正在审核中')
    if (!settings.autoReview) return moved

    approveProduct(context, id)
    return { statusId: STATE.public }
  })
}

export const withdrawProduct = (context: Context, me: number, id: number): StatusChange =>
  changeStatus(
    context,
    me,
    id,
    { [STATE.inReview]: STATE.draft, [STATE.offlineInReview]: STATE.offline },
    '商品不在审核中',
  )

export const takeProductOffline = (context: Context, me: number, id: number): StatusChange =>
  changeStatus(
    context,
    me,
    id,
    { [STATE.public]: STATE.offline, [STATE.offline]: STATE.offline },
    '商品未上架',
  )

export const deleteProduct = (context: Context, me: number, id: number): Promise<void> =>
  removeOwnEntry(context, me, id, PRODUCTS)

/**
 * Products in review, oldest first, with all that buyers would see. `baseUrl` is the address for image links.
 */
export const waitingProducts = ({ db }: Pick<Context, 'db'>, baseUrl: string) =>
  db
    .all<ContentRow & { publisher: string }>(
      `SELECT c.*, u.nickname AS publisher FROM content c JOIN users u ON u.id = c.user_id
       WHERE c.kind IN(${PRODUCTS}) AND c.status IN(${STATE.inReview}, ${STATE.offlineInReview}) AND c.deleted_at IS NULL
       ORDER BY c.id`,
    )
    .map(({ id, title, publisher, imgs, body, data }) => ({
      id,
      title,
      publisher,
      choices: specsOf(db, id).map(({ price, ...spec }) => ({ ...spec, yuan: toYuan(price) })),
      pictures: fileKeysIn([imgs, body, data].join(' ')).map((key) => `${baseUrl}/files/${key}`),
      text: htmlToText(body),
      ...(JSON.parse(data) as Record<string, unknown>),
    }))

type Reviewer = Pick<Context, 'db' | 'now' | 'pushFrame'>

/** Puts a product in review on sale. */
export const approveProduct = (context: Reviewer, id: number): void => endReview(context, id)

/** Returns a product in review to its publisher. */
export const rejectProduct = (context: Reviewer, id: number, reason: string): void =>
  endReview(context, id, reason)

function endReview(context: Reviewer, id: number, refusal?: string): void {
  const { db, now } = context
  if (!refusal) refuseUnsellable(context, id)
  db.transaction(() => {
    const changed = db.run(
      `UPDATE content SET status = :status, remark = :refusal, published_at = ifnull(published_at, :publishedAt)
       WHERE id = :id AND kind IN(${PRODUCTS}) AND status IN(${STATE.inReview}, ${STATE.offlineInReview}) AND deleted_at IS NULL`,
      {
        id,
        status: refusal ? STATE.rejected : STATE.public,
        refusal: refusal ?? null,
        publishedAt: refusal ? null : now(),
      },
    )
    if (!changed) fail(404, `no product ${id} waits for a review`)
    const product = db.get<ContentRow>('SELECT * FROM content WHERE id = ?', id)!
    if (!refusal) {
      completePublication(context, id)
      updateBookings(context, product)
      fillFreeSeats(context, id)
    }
    const form = product.kind === KIND.visa ? '/pages/post/post_visa' : '/pages/post/post_group'
    notifyReviewed(context, {
      user_id: product.user_id,
      title: '审核结果',
      content: noticeTexts.reviewed(product.title, refusal),
      link: refusal ? `${form}?id=${id}` : linkToContent(product),
      img: firstPicture(product),
    })
  })
}
