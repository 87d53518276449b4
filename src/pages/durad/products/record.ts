/*
 * Converts product records, whose field names differ between servers, into the shapes that the
 * pages show. Nearly every reader relies on `firstFilled`, which takes candidate names in order of
 * preference, and then adds its own default for a missing value. `shownProduct` gathers what tours
 * and visa services have in common, while `visaFacts`, `documentsOf`, `seatsOf` and `costsOf` read
 * the parts specific to one kind. The functions keep no state and leave the record unchanged.
 */
import type { TourDetail, VisaDetail } from '@/api/products'
import type { Id, Product, Review } from '@/api/records'
import type { Suggestion } from '@/components/detailPage/SuggestionGrid.vue'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { decodeEntities } from '#shared/htmlEntities'
import { htmlParagraphs, type HtmlParagraph } from '@/utils/text/htmlParagraphs'
import { formatPrice, formatSales } from '@/utils/text/price'

/** A record from any server: `Known` has the field names of our own, `Other` those of others. */
export type ServerRecord<Known, Other extends string> = { [name in keyof Known | Other]?: any }

/**
 * Every field is optional and of type `any`, so the compiler catches a misspelt name but not a
 * value of the wrong type. Readers therefore convert values themselves.
 */
export type ProductRecord = ServerRecord<TourDetail & VisaDetail, OtherName>

type OtherName =
  | ('adduserid' | 'author' | 'minFee' | 'detailImages' | 'merchantBg' | 'reviews' | 'reviewCount')
  | ('avgScore' | 'reviewAvgScore' | 'reviewScore' | 'guessLike' | 'requiredDocs' | 'groupTime')
  | ('maxnum' | 'addnum' | 'yibaomingnum' | 'buweizhong' | 'visa' | 'visaInfo' | 'visaData' | 'ext')

type MerchantRecord = ServerRecord<TourDetail['merchant'], 'id' | 'userId' | 'addcode' | 'renzheng_qy'>
type SuggestionRecord = ServerRecord<
  Product,
  'lordid' | 'img' | 'title' | 'price' | 'salecount' | 'saleNum' | 'badge' | 'key'
>
type DocumentRecord = ServerRecord<VisaDetail['files'][number], 'name' | 'filemark' | 'filedesc'>

export interface Merchant {
  id: Id
  /** User id, required for a chat; empty if unknown. `id` is then another id, which only opens the homepage. */
  chatId: Id
  name: string
  avatar: string
  company: string
  isVerified: boolean
}

export interface ProductSuggestion extends Suggestion {
  isTour: boolean
}

export interface ShownProduct {
  id: Id
  name: string
  /**
   * Not formatted yet. It is undefined if the record has no fee, and a fee of 0 is kept instead of
   * giving way to `minFee`.
   */
  fee: unknown
  sales: string
  images: string[]
  description: HtmlParagraph[]
  reviews: Review[]
  reviewCount: number | string
  merchant: Merchant
  merchantBackground: string
  suggestions: ProductSuggestion[]
}

/** Value of the first field that isn't empty. */
export function firstFilled<Row extends object>(record: Row, ...names: (keyof Row)[]): any {
  // Only null, undefined and "" count as empty. 0, false and an empty array are values and end the
  // search, so `{ fee: 0, minFee: 50 }` gives 0. The result is undefined if all fields are empty,
  // which lets callers add a default with `??`.
  return names.map((name) => record[name]).find((value) => value != null && value !== '')
}

export function shownProduct(record: ProductRecord): ShownProduct {
  // These pictures follow the description as one last paragraph without text, which is left out if
  // there are none.
  const detailImages = imagesOf(record.detailImages)
  return {
    id: record.id,
    name: nameOf(record),
    fee: firstFilled(record, 'fee', 'minFee'),
    sales: formatSales(record.yishou),
    images: imagesOf(record.imgs),
    description: [
      ...htmlParagraphs(record.info),
      ...(detailImages.length ? [{ text: '', imgs: detailImages }] : []),
    ],
    reviews: firstFilled(record, 'reviewList', 'reviews') ?? [],
    reviewCount: firstFilled(record, 'reviewnum', 'reviewCount') ?? 0,
    merchant: merchantOf(record),
    merchantBackground: resolveMediaUrl(record.merchantBg, '/static/img/groupinfobg.png'),
    suggestions: suggestionsOf(record),
  }
}

/**
 * A score of 0 under an earlier name is final; later names are read only if it is blank.
 */
export const scoreOf = (record: ProductRecord): number | string =>
  firstFilled(record, 'reviewscore', 'avgScore', 'reviewAvgScore', 'reviewScore') ?? 0

export const nameOf = (record: ProductRecord): string => decodeEntities(record.name ?? '')

/**
 * Splits a list of paths joined by semicolons and drops blank parts, so "a;;b;" gives two URLs. A
 * missing value becomes "" and gives an empty list.
 */
const imagesOf = (joined: unknown): string[] =>
  String(joined ?? '')
    .split(';')
    .filter((path) => path.trim())
    .map((path) => resolveMediaUrl(path))

export function merchantOf(record: ProductRecord): Merchant {
  // The author replaces a missing merchant as a whole. Fields that a present merchant lacks are
  // not looked up in the author.
  const merchant: MerchantRecord = record.merchant || record.author || {}
  // Stays empty if only `merchant.id` is known, because `contactMerchant` opens a chat with any id
  // it finds here. `{ id: 7 }` gives id 7 and no chat id, so the homepage still works.
  const chatId = firstFilled(merchant, 'userid', 'userId', 'addcode') ?? ''
  return {
    id: chatId || (merchant.id ?? ''),
    chatId,
    name: merchant.name || '昵称',
    avatar: resolveMediaUrl(merchant.avatar),
    company: merchant.company ?? '',
    isVerified: Number(firstFilled(merchant, 'renzhengQy', 'renzheng_qy')) === 2,
  }
}

/**
 * In order of preference. A count of 0 in an earlier field is shown as it is.
 */
const SALES_FIELDS = ['salecount', 'sales', 'yishou', 'saleNum'] as const

export function suggestionsOf(record: ProductRecord): ProductSuggestion[] {
  // `guessLike` is read only if `recommendList` is null, absent or "".
  const items: SuggestionRecord[] = firstFilled(record, 'recommendList', 'guessLike') ?? []
  return items.map((item) => ({
    id: firstFilled(item, 'lordid', 'id') ?? '',
    cover: resolveMediaUrl(firstFilled(item, 'cover', 'img'), '/static/img/bg01.png'),
    name: decodeEntities(firstFilled(item, 'name', 'title') ?? ''),
    note: `¥${formatPrice(firstFilled(item, 'fee', 'price'))} · 已售${formatSales(firstFilled(item, ...SALES_FIELDS))}`,
    badge: item.badge || '',
    isTour: ['group', 'tuanti'].includes(item.type) || item.key === 'group',
  }))
}

/** Label, field name, and field names of other servers. */
const VISA_FACTS: [label: string, name: keyof VisaDetail, ...others: string[]][] = [
  ['签证类型', 'visatype', 'visaType', 'type', 'visa_type', 'visatypeid'],
  ['面试/录指纹', 'visamianshizhiwen', 'visaMianshiZhiwen', 'mianshiZhiwen', 'interview', 'isInterview'],
  ['有效期', 'visayouxiaoqi', 'visaYouxiaoqi', 'youxiaoqi', 'validPeriod', 'expiryDate'],
  ['停留天数', 'visatingliutianshu', 'visaTingliuTianshu', 'tingliuTianshu', 'stayDays', 'maxStay'],
  ['入境次数', 'visarujingcishu', 'visaRujingCishu', 'rujingCishu', 'entryTimes', 'entries'],
  ['订单有效期', 'visadingdanyouxiaoqi', 'visaDingdanYouxiaoqi', 'dingdanYouxiaoqi', 'orderValidPeriod'],
]

/** Key facts of a visa, and the area in which it can be applied for. */
export function visaFacts(record: ProductRecord): {
  /**
   * "--" stands for a blank value and also for 0.
   */
  facts: { label: string; value: string }[]
  area: string
} {
  // A nested record is used alone, without falling back to the fields beside it. A flat record
  // serves as its own source.
  const source = firstFilled(record, 'visa', 'visaInfo', 'visaData', 'ext') ?? record
  return {
    facts: VISA_FACTS.map(([label, ...names]) => ({
      label,
      value: String(firstFilled(source, ...names) || '--'),
    })),
    area: String(
      firstFilled(source, 'visasoulidiqu', 'visaSouliDiqu', 'souliDiqu', 'acceptArea', 'area') ?? '',
    ),
  }
}

export interface VisaDocument {
  name: string
  /** For example "原件" (original) or "复印件" (copy). */
  kind: string
  /**
   * Found by searching the kind for "原件", so longer texts such as "护照原件" count as well.
   */
  isOriginal: boolean
  /**
   * At least one copy is assumed: a missing number, "" and 0 all become 1.
   */
  copies: number
  requirements: string
  /** URL of a sample picture; empty if there is none. */
  sample: string
}

export function documentsOf({ files, requiredDocs }: ProductRecord): VisaDocument[] {
  // The length is checked because `files` may be present but empty, and `requiredDocs` must be
  // used then too.
  const documents: DocumentRecord[] = files?.length ? files : (requiredDocs ?? [])
  return documents.map((document) => ({
    name: firstFilled(document, 'filename', 'name') ?? '',
    kind: document.filetype ?? '',
    isOriginal: String(document.filetype ?? '').includes('原件'),
    copies: document.filenum || 1,
    requirements: firstFilled(document, 'fileinfo', 'filemark', 'filedesc') ?? '',
    sample: document.feidemo ? resolveMediaUrl(document.feidemo) : '',
  }))
}

export interface TourSeats {
  registered: number
  total: number
  waiting: number
  /** Capacity of the waiting list; undefined if the record doesn't contain it. */
  waitingTotal?: number
}

export function seatsOf(record: ProductRecord): TourSeats {
  // A missing field or text that isn't a number becomes 0, so the counts are never NaN.
  const count = (...names: (keyof ProductRecord)[]): number => Number(firstFilled(record, ...names)) || 0
  // Kept apart from `count` so that an unknown capacity stays undefined, while a capacity of 0
  // remains 0.
  const waitingTotal = firstFilled(record, 'groupWaitlistTotal', 'addnum')
  return {
    registered: count('groupRegistered', 'yibaomingnum'),
    total: count('groupTotal', 'maxnum'),
    waiting: count('groupWaitlist', 'buweizhong'),
    waitingTotal: waitingTotal === undefined ? undefined : Number(waitingTotal) || 0,
  }
}

export interface TourCosts {
  included: { label: string; content: string }[]
  /**
   * Without blank entries.
   */
  excluded: string[]
}

/**
 * `costExcludes` may be one text or a list. Wrapping it in an array and flattening that handles
 * both: "签证费" gives one entry, a list keeps its entries, and null gives none.
 */
export function costsOf({ costIncludes, costExcludes }: ProductRecord): TourCosts {
  const included = (costIncludes ?? []) as Partial<TourCosts['included'][number]>[]
  // A label equal to its content is blanked, so that "机票" isn't shown twice. Missing fields become
  // "".
  return {
    included: included.map(({ label = '', content = '' }) => ({
      label: label === content ? '' : label,
      content,
    })),
    excluded: [costExcludes ?? []].flat().filter(Boolean),
  }
}
