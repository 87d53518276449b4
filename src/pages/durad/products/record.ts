import type { TourDetail, VisaDetail } from '@/api/products'
import type { Id, Product, Review } from '@/api/records'
import type { Suggestion } from '@/components/detailPage/SuggestionGrid.vue'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { decodeEntities } from '#shared/htmlEntities'
import { htmlParagraphs, type HtmlParagraph } from '@/utils/text/htmlParagraphs'
import { formatPrice, formatSales } from '@/utils/text/price'

/** A record with the field names of its API and those of other servers. */
export type Sent<Known, Other extends string> = { [name in keyof Known | Other]?: any }

export type SentProduct = Sent<TourDetail & VisaDetail, OtherName>

type OtherName =
  | ('adduserid' | 'author' | 'minFee' | 'detailImages' | 'merchantBg' | 'reviews' | 'reviewCount')
  | ('avgScore' | 'reviewAvgScore' | 'reviewScore' | 'guessLike' | 'requiredDocs' | 'groupTime')
  | ('maxnum' | 'addnum' | 'yibaomingnum' | 'buweizhong' | 'visa' | 'visaInfo' | 'visaData' | 'ext')

type SentMerchant = Sent<TourDetail['merchant'], 'id' | 'userId' | 'addcode' | 'renzheng_qy'>
type SentSuggestion = Sent<
  Product,
  'lordid' | 'img' | 'title' | 'price' | 'salecount' | 'saleNum' | 'badge' | 'key'
>
type SentDocument = Sent<VisaDetail['files'][number], 'name' | 'filemark' | 'filedesc'>

export interface Merchant {
  id: Id
  /** User id, required for a chat. `id` may be another one, which only finds the homepage. */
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
  return names.map((name) => record[name]).find((value) => value != null && value !== '')
}

export function shownProduct(sent: SentProduct): ShownProduct {
  const detailImages = imagesOf(sent.detailImages)
  return {
    id: sent.id,
    name: nameOf(sent),
    fee: firstFilled(sent, 'fee', 'minFee'),
    sales: formatSales(sent.yishou),
    images: imagesOf(sent.imgs),
    description: [
      ...htmlParagraphs(sent.info),
      ...(detailImages.length ? [{ text: '', imgs: detailImages }] : []),
    ],
    reviews: firstFilled(sent, 'reviewList', 'reviews') ?? [],
    reviewCount: firstFilled(sent, 'reviewnum', 'reviewCount') ?? 0,
    merchant: merchantOf(sent),
    merchantBackground: resolveMediaUrl(sent.merchantBg, '/static/img/groupinfobg.png'),
    suggestions: suggestionsOf(sent),
  }
}

export const scoreOf = (sent: SentProduct): number | string =>
  firstFilled(sent, 'reviewscore', 'avgScore', 'reviewAvgScore', 'reviewScore') ?? 0

export const nameOf = (sent: SentProduct): string => decodeEntities(sent.name ?? '')

const imagesOf = (joined: unknown): string[] =>
  String(joined ?? '')
    .split(';')
    .filter((path) => path.trim())
    .map((path) => resolveMediaUrl(path))

export function merchantOf(sent: SentProduct): Merchant {
  const merchant: SentMerchant = sent.merchant || sent.author || {}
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

const SALES = ['salecount', 'sales', 'yishou', 'saleNum'] as const

export function suggestionsOf(sent: SentProduct): ProductSuggestion[] {
  const items: SentSuggestion[] = firstFilled(sent, 'recommendList', 'guessLike') ?? []
  return items.map((item) => ({
    id: firstFilled(item, 'lordid', 'id') ?? '',
    cover: resolveMediaUrl(firstFilled(item, 'cover', 'img'), '/static/img/bg01.png'),
    name: decodeEntities(firstFilled(item, 'name', 'title') ?? ''),
    note: `¥${formatPrice(firstFilled(item, 'fee', 'price'))} · 已售${formatSales(firstFilled(item, ...SALES))}`,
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
export function visaFacts(sent: SentProduct): { facts: { label: string; value: string }[]; area: string } {
  const source = firstFilled(sent, 'visa', 'visaInfo', 'visaData', 'ext') ?? sent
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
  /** "原件" or "复印件" */
  kind: string
  isOriginal: boolean
  copies: number
  demand: string
  /** Empty if there is none. */
  sample: string
}

export function documentsOf({ files, requiredDocs }: SentProduct): VisaDocument[] {
  const documents: SentDocument[] = files?.length ? files : (requiredDocs ?? [])
  return documents.map((document) => ({
    name: firstFilled(document, 'filename', 'name') ?? '',
    kind: document.filetype ?? '',
    isOriginal: String(document.filetype ?? '').includes('原件'),
    copies: document.filenum || 1,
    demand: firstFilled(document, 'fileinfo', 'filemark', 'filedesc') ?? '',
    sample: document.feidemo ? resolveMediaUrl(document.feidemo) : '',
  }))
}

export interface TourSeats {
  registered: number
  total: number
  waiting: number
  /** Undefined if the record doesn't contain it. */
  waitingTotal?: number
}

export function seatsOf(sent: SentProduct): TourSeats {
  const count = (...names: (keyof SentProduct)[]): number => Number(firstFilled(sent, ...names)) || 0
  const waitingTotal = firstFilled(sent, 'groupWaitlistTotal', 'addnum')
  return {
    registered: count('groupRegistered', 'yibaomingnum'),
    total: count('groupTotal', 'maxnum'),
    waiting: count('groupWaitlist', 'buweizhong'),
    waitingTotal: waitingTotal === undefined ? undefined : Number(waitingTotal) || 0,
  }
}

export interface TourCosts {
  included: { label: string; content: string }[]
  excluded: string[]
}

export function costsOf({ costIncludes, costExcludes }: SentProduct): TourCosts {
  const included = (costIncludes ?? []) as Partial<TourCosts['included'][number]>[]
  return {
    included: included.map(({ label = '', content = '' }) => ({
      label: label === content ? '' : label,
      content,
    })),
    excluded: [costExcludes ?? []].flat().filter(Boolean),
  }
}
