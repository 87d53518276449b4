import { htmlToText } from '#rules/htmlText'
import { PRODUCT_STATE as STATE } from '#rules/states'
import type { Context } from '../../context'
import { htmlOut, mediaUrl, mediaUrls } from '../../http/media'
import { fail } from '../../http/reply'
import { CHOICE } from '../choices'
import { cleanHtml } from '../content/cleanHtml'
import type { ContentRow } from '../content/content'
import { KIND, PRODUCTS } from '../content/kinds'
import { removeContent } from '../content/removal'
import { newVersion, sentBefore } from '../content/publishing'
import { sentPictures } from '../files/files'
import { settings } from '../../settings'
import type { ProductKind } from './lists'

/** What its publisher may still change. */
const OPEN: number[] = [STATE.draft, STATE.rejected, STATE.offline]

const FEN = 100

const INCOMPLETE = '请填写标题和至少一个完整规格'

export interface ProductSpec {
  /** A package, or a place of departure. */
  name: string
  /** Of a tour: the kind of room. */
  item: string
  yuan: number
  stock: number
}

/** A tour or visa service as its publisher's form sends it. */
export interface ProductForm {
  /** 0 for a new one, which `clientId` then names. */
  id: number
  clientId: string
  /** Asks for a review; otherwise it is only kept. */
  isSubmitted: boolean
  name: string
  info: string
  imgs: string
  countryId: number
  specs: ProductSpec[]
  /** What its kind has besides, under the names of the form. */
  facts: Record<string, unknown>
  startAt: number | null
  endAt: number | null
}

interface SavedProduct {
  id: number
  statusid: number
}

/** Stores a product and tells where it stands now. */
export function saveProduct(
  context: Context,
  me: number,
  kind: ProductKind,
  form: ProductForm,
): SavedProduct {
  const { db, now } = context
  const specs = form.specs.filter((spec) => Object.values(spec).some(Boolean))
  if (form.isSubmitted && (!form.name || !specs.length)) fail(400, INCOMPLETE)
  // Whoever has paid for such a tour would be taken for back home.
  if (form.endAt !== null && form.endAt < (form.startAt ?? Infinity)) fail(400, '结束日期不能早于开始日期')

  const said = {
    title: form.name,
    body: cleanHtml(context, form.info),
    start_at: form.startAt,
    end_at: form.endAt,
    price: specs.length ? Math.min(...specs.map(({ yuan }) => Math.round(yuan * FEN))) : null,
  }
  return db.transaction(() => {
    const sent = form.id ? 0 : sentBefore(context, me, form.clientId, said)
    const isOnSale = sent && ownProduct(context, me, sent, kind).status === STATE.public
    if (isOnSale) return { id: sent, statusid: STATE.public }
    if (sent) return saveChangedProduct(context, me, kind, { ...form, id: sent })

    const before = form.id ? ownProduct(context, me, form.id, kind) : undefined
    const status = statusAfter(before?.status ?? STATE.draft, form.isSubmitted)
    const row = {
      ...said,
      status,
      imgs: sentPictures(context, form.imgs).join(';'),
      region_id:
        db.value('SELECT id FROM dics WHERE id = ? AND type = ?', form.countryId, CHOICE.region) ?? null,
      data: JSON.stringify({ ...form.facts, version: newVersion(form.clientId) }),
    }
    const columns = Object.keys(row)
      .map((column) => `${column} = :${column}`)
      .join()
    if (before) db.run(`UPDATE content SET ${columns} WHERE id = :id`, { ...row, id: before.id })
    const first = { kind, user_id: me, client_id: form.clientId || null, created_at: now() }
    const id = before?.id ?? db.insert('content', { ...row, ...first })
    saveSpecs(context, id, specs)
    if (form.isSubmitted) refuseUnpriced(context, id)
    if (!form.isSubmitted || !settings.autoReview) return { id, statusid: status }

    reviewProduct(context, id)
    return { id, statusid: STATE.public }
  })
}

/** The same for a form that was changed after its reply got lost: nobody has to review what was sent first. */
export const saveChangedProduct = (
  context: Context,
  me: number,
  kind: ProductKind,
  form: ProductForm,
): SavedProduct =>
  context.db.transaction(() => {
    const { status } = ownProduct(context, me, form.id, kind)
    if (status === STATE.inReview || status === STATE.offlineInReview) withdrawProduct(context, me, form.id)
    return saveProduct(context, me, kind, form)
  })

function statusAfter(status: number, isSubmitted: boolean): number {
  if (status === STATE.public) fail(409, '商品已上架，请先下架后再修改')
  if (!OPEN.includes(status)) fail(409, '商品正在审核中，请先撤回审核后再修改')
  if (!isSubmitted) return status
  return status === STATE.offline ? STATE.offlineInReview : STATE.inReview
}

/** Orders name what was bought, so a choice that goes is only hidden, and one that stays keeps its id. */
function saveSpecs({ db }: Context, contentId: number, specs: ProductSpec[]): void {
  const known = db.all<{ id: number; name: string | null; item: string | null }>(
    'SELECT id, name, item FROM skus WHERE content_id = ? ORDER BY gone, id',
    contentId,
  )
  db.run('UPDATE skus SET gone = 1 WHERE content_id = ?', contentId)
  for (const [place, { name, item, yuan, stock }] of specs.entries()) {
    const index = known.findIndex((sku) => sku.name === name && (sku.item ?? '') === item)
    const [same] = index < 0 ? [] : known.splice(index, 1)
    const price = Math.round(yuan * FEN)
    const change = 'UPDATE skus SET price = ?, stock = ?, place = ?, gone = 0 WHERE id = ?'
    if (same) db.run(change, price, stock, place, same.id)
    else db.insert('skus', { content_id: contentId, name, item: item || null, price, stock, place })
  }
}

/** A choice without a price would be sold for nothing. One that has been on sale may be sold out. */
function refuseUnpriced({ db }: Pick<Context, 'db'>, id: number): void {
  const isUnpriced = db.value(
    `SELECT 1 FROM skus JOIN content ON content.id = content_id
     WHERE content_id = ? AND gone = 0 AND (skus.price <= 0 OR stock <= 0 AND published_at IS NULL)`,
    id,
  )
  if (isUnpriced) fail(400, '每个规格都需要大于0的价格和数量')
}

const ownProduct = ({ db }: Context, me: number, id: number, kind?: ProductKind): ContentRow =>
  db.get<ContentRow>(
    `SELECT * FROM content WHERE id = ? AND user_id = ? AND deleted_at IS NULL AND kind IN(${kind ?? PRODUCTS})`,
    id,
    me,
  ) ?? fail(404, '商品不存在或已删除')

/** The form of an own product, filled in. */
export function productForm(context: Context, me: number, kind: ProductKind, id: number) {
  const { db } = context
  const row = ownProduct(context, me, id, kind)
  const facts = JSON.parse(row.data) as Record<string, unknown> & { files?: { feidemo?: string }[] }
  const region = db.get<{ id: number; name: string; parentId: number; parentName: string }>(
    `SELECT d.id, d.name, p.id AS parentId, p.name AS parentName FROM dics d LEFT JOIN dics p ON p.id = d.parent_id
     WHERE d.id = ?`,
    row.region_id,
  )
  const specs = db.all<{ name: string; item: string | null; price: number; stock: number }>(
    'SELECT name, item, price, stock FROM skus WHERE content_id = ? AND gone = 0 ORDER BY place, id',
    id,
  )
  return {
    ...facts,
    ...(facts.files && { files: facts.files.map((file) => ({ ...file, feidemo: mediaUrl(file.feidemo) })) }),
    id,
    statusid: row.status,
    statusremark: row.remark ?? '',
    name: row.title,
    info: htmlOut(row.body),
    imgs: mediaUrls(row.imgs),
    diqu: region?.parentId ?? '',
    diquname: region?.parentName ?? '',
    guojia: region?.id ?? '',
    guojianame: region?.name ?? '',
    specs: specs.map(({ name, item, price, stock }) => ({
      ...(kind === KIND.visa ? { packageType: name } : { departure: name, roomType: item ?? '' }),
      price: price / FEN,
      quantity: stock,
    })),
  }
}

interface Moved {
  statusId: number
}

/** Moves an own product on, if it stands where that is possible, and tells where it stands then. */
function move(context: Context, me: number, id: number, moves: Record<number, number>, fault: string): Moved {
  const { status } = ownProduct(context, me, id)
  const next = moves[status] ?? fail(409, fault)
  context.db.run('UPDATE content SET status = ? WHERE id = ?', next, id)
  return { statusId: next }
}

/** Sends a product that is complete to the review. */
export function submitProduct(context: Context, me: number, id: number): Moved {
  const { title } = ownProduct(context, me, id)
  const hasSpecs = context.db.value('SELECT 1 FROM skus WHERE content_id = ? AND gone = 0', id)
  if (!title || !hasSpecs) fail(400, INCOMPLETE)
  refuseUnpriced(context, id)
  return context.db.transaction(() => {
    const moves = {
      [STATE.draft]: STATE.inReview,
      [STATE.rejected]: STATE.inReview,
      [STATE.offline]: STATE.offlineInReview,
    }
    const moved = move(context, me, id, moves, '商品已上架或正在审核中')
    if (!settings.autoReview) return moved

    reviewProduct(context, id)
    return { statusId: STATE.public }
  })
}

export const withdrawProduct = (context: Context, me: number, id: number): Moved =>
  move(
    context,
    me,
    id,
    { [STATE.inReview]: STATE.draft, [STATE.offlineInReview]: STATE.offline },
    '商品不在审核中',
  )

export const takeProductOffline = (context: Context, me: number, id: number): Moved =>
  move(context, me, id, { [STATE.public]: STATE.offline }, '商品未上架')

export const deleteProduct = (context: Context, me: number, id: number): Promise<void> =>
  removeContent(context, me, [ownProduct(context, me, id).id])

/** For a reviewer: what waits, the first first. */
export const waitingProducts = ({ db }: Pick<Context, 'db'>) =>
  db
    .all<{ id: number; title: string; publisher: string; body: string }>(
      `SELECT c.id, c.title, u.nickname AS publisher, c.body FROM content c JOIN users u ON u.id = c.user_id
       WHERE c.kind IN(${PRODUCTS}) AND c.status IN(${STATE.inReview}, ${STATE.offlineInReview}) AND c.deleted_at IS NULL
       ORDER BY c.id`,
    )
    .map(({ body, ...product }) => ({ ...product, text: htmlToText(body) }))

/** A reviewer's answer: on sale, or back to its publisher with the reason. */
export function reviewProduct({ db, now }: Pick<Context, 'db' | 'now'>, id: number, refusal?: string): void {
  if (!refusal) refuseUnpriced({ db }, id)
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
}
