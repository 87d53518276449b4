/*
 * Builds the page of one exhibition on top of the general post detail. `exhibitionDetail` lets
 * `postDetail` load the post for the visitor, refuses other kinds, and then adds reviews, marks
 * and the organiser's facts. Those facts come partly from columns of the content row and partly
 * from the JSON in its `data`, which `factsOf` unpacks for this page and for the code that saves
 * and publishes exhibitions.
 */
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import type { ContentRow } from '../content/content'
import { KIND } from '../content/kinds'
import { hasMark } from '../content/marks'
import { postDetail } from '../content/postDetail'
import { FIRST_REVIEWS, listReviews } from '../content/reviews'

/** Details from the organiser's form, all of them optional. */
interface Facts {
  showtime?: string
  period?: string
  listener?: string
  showarea?: string
  partner?: string
  goodprice?: string
  badprice?: string
  zhubancompany?: string
  zuzhancompany?: string
  area1?: string | number
  area2?: string | number
  addr?: string
  feemenpiao?: string
}

/**
 * A row whose JSON has no `shows` gives an empty object, so callers can read each fact without a
 * check.
 */
export const factsOf = ({ data }: Pick<ContentRow, 'data'>): Facts => JSON.parse(data).shows ?? {}

/** Like `postDetail`, with what only an exhibition's page shows. */
export function exhibitionDetail(context: Context, me: number, id: number) {
  const post = postDetail(context, me, id)
  if (post.typeid !== KIND.exhibition) return fail(404, '内容不存在或已删除')
  const { guanzhuta: isFollow } = post
  // A post that comes without `content` goes back with `isFollow` only; reviews, visits and facts
  // aren't read for it.
  if (!('content' in post)) return { ...post, isFollow }

  const { list: reviews, total: reviewCount, avgScore } = listReviews(context, me, id, 'all', FIRST_REVIEWS)
  const row = context.db.get<ContentRow>('SELECT * FROM content WHERE id = ?', id)!
  return {
    ...post,
    isFollow,
    isLike: post.isdianzan,
    isCollect: post.isshoucang,
    isGoend: hasMark(context, me, 'go', id),
    goend: row.visits,
    reviews,
    reviewCount,
    avgScore,
    show: shownFacts(context, row),
  }
}

function shownFacts({ db }: Context, row: ContentRow) {
  const facts = factsOf(row)
  // A blank or non-numeric region becomes id 0, and an id without a row in `dics` gives "".
  const regionName = (region?: string | number): string =>
    db.value<string>('SELECT name FROM dics WHERE id = ?', Number(region) || 0) ?? ''
  // The column wins over the address in the form's JSON, which only fills in when the column is
  // null.
  const address = row.address ?? facts.addr ?? ''
  return {
    showtime: facts.showtime ?? '',
    endAt: row.end_at,
    city: row.city ?? '',
    area1: regionName(facts.area1),
    area2: regionName(facts.area2),
    period: facts.period ?? '',
    listener: facts.listener ?? '',
    showarea: facts.showarea ?? '',
    partner: facts.partner ?? '',
    showname: row.place ?? (row.lat === null ? address : ''), // without a venue and a map position, the address
    goodprice: priceText(facts.goodprice),
    badprice: priceText(facts.badprice),
    zhubancompany: facts.zhubancompany ?? '',
    zuzhancompany: facts.zuzhancompany ?? '',
    addr: address,
    feemenpiao: facts.feemenpiao ?? '',
  }
}

/** Organisers enter the price per square metre. */
const priceText = (yuan = ''): string => (Number(yuan) ? `${yuan}元/㎡` : yuan)
