/*
 * Provides what an enterprise account sees of its own business: products and exhibitions by tab,
 * activities by status and keyword, and a summary of sales. Listings come from one query whose
 * rows listingItem converts, whereas activities are picked by id first and then loaded through
 * activitiesOf. The queries on content skip deleted entries. Amounts stay in fen until they are
 * put in the reply.
 */
import { toYuan } from '#shared/money'
import { POST_STATE, PRODUCT_STATE } from '#shared/states'
import type { Context } from '../../context'
import { mediaUrl, mediaUrls } from '../../http/media'
import { type Page, type Paging, selectPage } from '../../http/paging'
import { timeText } from '../../time'
import { findUser } from '../accounts/users'
import { verifiedCompany } from '../accounts/verification'
import { activitiesOf } from '../activities/activities'
import { COLLECTOR_AVATARS } from '../content/collectors'
import { KIND, type Kind, PRODUCTS } from '../content/kinds'
import { LOWEST_PRICE, type ProductKind, productType } from '../products/lists'

/**
 * Both review states show the same text; statusId still tells them apart.
 */
const PRODUCT_STATUS_NAMES: Record<number, string> = {
  [PRODUCT_STATE.draft]: '未发布',
  [PRODUCT_STATE.inReview]: '待审核',
  [PRODUCT_STATE.public]: '已上架',
  [PRODUCT_STATE.rejected]: '未通过',
  [PRODUCT_STATE.offline]: '已下架',
  [PRODUCT_STATE.offlineInReview]: '待审核',
}

interface ListingRow {
  id: number
  kind: Kind
  status: number
  remark: string | null
  title: string
  imgs: string
  /**
   * Lowest price in fen. Null is shown as a fee of 0.
   */
  price: number | null
  views: number
  collects: number
  avatars: string
  /**
   * Time of publication, or of creation if there is none.
   */
  at: number
}

/** Tabs of a seller's own listings. In review, a listing stays in the tab that it was submitted from. */
export type ListingTab = 'published' | 'draft' | 'offline'

/**
 * The six product states named above each belong to exactly one tab, so no product in them is
 * missing or listed twice. A new state needs a place here, or its products appear in no tab.
 */
const TAB_STATUSES: Record<ListingTab, { product: number[]; exhibition: number[] }> = {
  published: { product: [PRODUCT_STATE.public], exhibition: [POST_STATE.public] },
  draft: {
    product: [PRODUCT_STATE.draft, PRODUCT_STATE.inReview, PRODUCT_STATE.rejected],
    exhibition: [POST_STATE.draft],
  },
  offline: {
    product: [PRODUCT_STATE.offline, PRODUCT_STATE.offlineInReview],
    exhibition: [POST_STATE.offline],
  },
}

export const isListingTab = (name: string): name is ListingTab => Object.hasOwn(TAB_STATUSES, name)

export function ownListings(
  { db }: Context,
  me: number,
  tab: ListingTab,
  kinds: readonly Kind[],
  paging: Paging,
): Page<ListingItem> {
  // One set of statuses serves the whole query, so kinds must not mix exhibitions with products:
  // the draft tab would then miss rejected products.
  const statuses = TAB_STATUSES[tab][kinds.includes(KIND.exhibition) ? 'exhibition' : 'product']
  // Sorted by creation, not by the date shown, so publishing an old draft doesn't move it to the
  // top.
  return selectPage<ListingRow, ListingItem>(
    db,
    `SELECT c.id, c.kind, c.status, c.remark, c.title, c.imgs, c.views, c.collects, ${LOWEST_PRICE} AS price,
       ${COLLECTOR_AVATARS} AS avatars, ifnull(c.published_at, c.created_at) AS at
     FROM content c WHERE c.user_id = :me AND c.kind IN(${kinds}) AND c.status IN(${statuses}) AND c.deleted_at IS NULL
     ORDER BY c.created_at DESC, c.id DESC`,
    { me },
    paging,
    listingItem,
  )
}

type ListingItem = ReturnType<typeof listingItem>

function listingItem(row: ListingRow) {
  // Both sorts of listing share one shape. An exhibition gets type 0 and an empty status text, and
  // a product gets no avatars.
  const isProduct = PRODUCTS.includes(row.kind)
  return {
    id: row.id,
    lordid: row.id,
    name: row.title,
    imgs: mediaUrls(row.imgs),
    addTime: timeText(row.at).slice(0, 16),
    /** Number of a product's viewers, or of an exhibition's followers. */
    lick: isProduct ? row.views : row.collects,
    avatars: isProduct ? [] : (JSON.parse(row.avatars) as string[]).map(mediaUrl),
    typeId: isProduct ? productType(row.kind as ProductKind) : 0,
    statusId: row.status,
    statusName: isProduct ? PRODUCT_STATUS_NAMES[row.status] : '',
    statusRemark: row.remark ?? '',
    fee: toYuan(row.price ?? 0),
  }
}

export function ownActivities(
  context: Context,
  me: number,
  { status, keyword }: { status: number; keyword: string },
  paging: Paging,
) {
  // The function instr looks for the keyword as plain text, so % and _ have no special meaning,
  // unlike in LIKE.
  const { list, ...page } = selectPage<{ id: number }, number>(
    context.db,
    `SELECT id FROM content WHERE user_id = :me AND kind = ${KIND.activity} AND status = :status AND deleted_at IS NULL
       AND instr(folded(title), folded(:keyword))
     ORDER BY created_at DESC, id DESC`,
    { me, status, keyword },
    paging,
    ({ id }) => id,
  )
  const activities = activitiesOf(context, me, list)
  return { ...page, list: activities.map((one) => ({ ...one, signupCount: one.joinedCount })) }
}

/** Name and picture of an enterprise, with its sales figures. */
export function enterpriseDashboard({ db }: Context, me: number) {
  const { nickname, avatar } = findUser(db, me)!
  const visitors = db.value('SELECT visitors FROM users WHERE id = ?', me)!
  // A sum over no rows is null, so ifnull gives a seller without products 0. With three products
  // of which two are public, the result is 3 and 2.
  const products = db.get<{ totalProducts: number; onlineProducts: number }>(
    `SELECT count(*) AS totalProducts, ifnull(sum(public), 0) AS onlineProducts
     FROM content WHERE user_id = ? AND kind IN(${PRODUCTS}) AND deleted_at IS NULL`,
    me,
  )!
  // Only orders for tours and visa services are marked as paid. Other fees go directly to the organiser.
  const paid = db.get<{ payOrders: number; fen: number }>(
    `SELECT count(*) AS payOrders, ifnull(sum(total), 0) AS fen FROM orders
     WHERE seller_id = ? AND kind = 'product' AND status IN('open', 'done', 'refunding')`,
    me,
  )!
  return {
    shop: { shopName: verifiedCompany(db, me) || nickname, avatar: mediaUrl(avatar) },
    stats: { visitors, ...products, payOrders: paid.payOrders, payAmount: toYuan(paid.fen) },
  }
}
