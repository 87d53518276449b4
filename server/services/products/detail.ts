/*
 * Builds the data for the page of one tour or visa service. A request loads the stored row,
 * decides how much the viewer may see, and only then collects the list record, reviews, seller and
 * similar products. The facts that differ between the two kinds are merged in last, and a tour's
 * seat figures are computed on the spot from `seatsOf`. Both exported functions begin with the
 * same lookup, so an unknown, deleted or non-product id ends in a 404 before anything else is
 * read.
 */
import type { Context } from '../../context'
import { resolveHtmlMedia, mediaUrl, mediaUrls } from '../../http/media'
import { fail } from '../../http/reply'
import { PRODUCT_STATE } from '#shared/states'
import { DELETED_NAME, findUser } from '../accounts/users'
import { publicVerification, verifiedCompany } from '../accounts/verification'
import { canSee, type ContentRow, isSuspended } from '../content/content'
import { KIND, PRODUCTS } from '../content/kinds'
import { FIRST_REVIEWS, listReviews } from '../content/reviews'
import { departedAt } from '../orders/periods'
import { factsOf, type TourFacts, VISA_TEXTS, type VisaFacts } from './facts'
import { type ProductKind, productsOf, productType, similarProducts } from './lists'
import { seatsOf } from './skus'

type Product = ContentRow & { kind: ProductKind }

/**
 * Taken from the keys of `VISA_TEXTS`, so a text field added there also appears in the page data.
 * `Object.keys` is typed as plain strings, hence the cast.
 */
type VisaName = keyof typeof VISA_TEXTS
const VISA_NAMES = Object.keys(VISA_TEXTS) as VisaName[]

/**
 * The part that is returned even when the product itself is withheld.
 */
interface Access {
  id: number
  typeid: number
  statusid: number
  addcode: number
}
type WholeProduct = ReturnType<typeof wholeProduct>

/**
 * A tour or visa service with all that its page shows. While it isn't on sale, others only get its status.
 */
export function productDetail(context: Context, me: number, id: number): Access | (Access & WholeProduct) {
  const product = findProduct(context, id)
  const isOwn = product.user_id === me
  const isHidden = isSuspended(context, id)
  // This check covers only products that are public and not suspended. For the others, a stranger
  // isn't refused but gets just the four fields of `access`.
  if (product.public && !isHidden && !canSee(context, me, id)) fail(460, '无权查看该内容')

  // A suspended product is reported as offline, to its seller too, while the stored status stays
  // as it is.
  const access = {
    id,
    typeid: productType(product.kind),
    statusid: isHidden ? PRODUCT_STATE.offline : product.status,
    addcode: product.user_id,
  }
  // The seller gets the full data in every state, for example for a draft.
  return isOwn || (product.public && !isHidden)
    ? { ...access, ...wholeProduct(context, me, product) }
    : access
}

/** The description of a product and, for a tour, the size of its waiting list. */
export function productDescription(context: Context, me: number, id: number) {
  const product = findProduct(context, id)
  // Same code and text as for a missing product, so the reply doesn't reveal that the product
  // exists.
  if (product.user_id !== me && !canSee(context, me, id)) fail(404, '商品不存在或已删除')
  const { waiting: addnum } = seatsOf(context, product)
  // For a visa service the condition is false, and spreading false adds no field.
  return { content: resolveHtmlMedia(product.body), ...(product.kind === KIND.groupTour && { addnum }) }
}

/**
 * `PRODUCTS` is an array, which the template turns into a comma-separated list for `IN`.
 */
const findProduct = ({ db }: Context, id: number): Product =>
  db.get<Product>(`SELECT * FROM content WHERE id = ? AND kind IN(${PRODUCTS}) AND deleted_at IS NULL`, id) ??
  fail(404, '商品不存在或已删除')

function wholeProduct(context: Context, me: number, product: Product) {
  // One id gives one record here, because the caller has just read that row. With an empty list
  // the destructuring would throw.
  const [{ name, fee, yishou }] = productsOf(context, [product.id])
  const {
    list: reviewList,
    total: reviewnum,
    avgScore: reviewscore,
  } = listReviews(context, me, product.id, 'all', FIRST_REVIEWS)
  const facts = factsOf(product)
  return {
    name,
    fee,
    yishou,
    statusremark: product.remark ?? '',
    imgs: mediaUrls(product.imgs),
    info: resolveHtmlMedia(product.body),
    merchant: merchantOf(context, product.user_id),
    reviewList,
    reviewnum,
    reviewscore,
    recommendList: similarProducts(context, me, product),
    ...(product.kind === KIND.visa ? visaFacts(facts) : tourFacts(context, product, facts)),
  }
}

/**
 * A seller without a user record still gets a complete entry, under `DELETED_NAME`.
 */
function merchantOf({ db }: Context, userid: number) {
  const user = findUser(db, userid)
  const nickname = user?.nickname ?? DELETED_NAME
  return {
    userid,
    nickname,
    name: nickname,
    avatar: mediaUrl(user?.avatar),
    company: verifiedCompany(db, userid),
    renzhengQy: publicVerification(db, userid).renzhengQy,
  }
}

/**
 * Older entries may lack facts: missing texts become "" and missing `files` an empty list, so the
 * page finds every key.
 */
const visaFacts = (facts: Partial<VisaFacts>) => ({
  ...(Object.fromEntries(VISA_NAMES.map((name) => [name, facts[name] ?? ''])) as Record<VisaName, string>),
  files: (facts.files ?? []).map((file) => ({ ...file, feidemo: mediaUrl(file.feidemo) })),
})

function tourFacts(
  context: Context,
  product: Product,
  { groupchuxingtime, feein, feenotin }: Partial<TourFacts>,
) {
  // `taken` may exceed `total`. With 20 seats and 23 taken, 20 are shown as registered and 3 as
  // waiting; with 15 taken, it is 15 and 0.
  const { total, waiting, taken } = seatsOf(context, product)
  return {
    groupRegistered: Math.min(taken, total),
    groupTotal: total,
    groupWaitlist: Math.max(0, taken - total),
    groupWaitlistTotal: waiting,
    groupchuxingtime: groupchuxingtime ?? '',
    leftAt: departedAt(product.start_at),
    costIncludes: feein ? [{ label: '', content: feein }] : [],
    costExcludes: feenotin ?? '',
  }
}
