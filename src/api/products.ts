import { http } from '@/utils/request'
import type { SaveVersionFields } from './publishing'
import type { Id, Page, Product, Review } from './records'

export interface SavedProduct {
  id: number
  statusid: number
}

/** The form of a tour or visa service. All fields are required: the server clears missing ones, such as `info`. */
export interface ProductSubmission extends SaveVersionFields {
  /** Undefined for a new one. */
  id: number | undefined
  name: string
  /** HTML. */
  info: string
  /** File keys joined by ";". */
  imgs: string
  /** Continent. The country is `guojia`. */
  diqu: Id | undefined
  guojia: Id | undefined
  /** JSON. */
  specs: string
  /** From `OwnProduct`: what orders have changed since then isn't overwritten. */
  stockAt: number
  /** 1: submit for review. */
  statusid: number
}

interface Supplier {
  gongyingshang: string
  gongyingshangphone: string
}

export interface GroupTourProduct extends ProductSubmission, Supplier {
  maxnum: string
  addnum: string
  feein: string
  feenotin: string
  /** "2026-05-03至2026-05-09" */
  groupchuxingtime: string
}

interface VisaTexts {
  visatype: string
  visamianshizhiwen: string
  visayouxiaoqi: string
  visatingliutianshu: string
  visarujingcishu: string
  visadingdanyouxiaoqi: string
  visasoulidiqu: string
}

export interface VisaProduct extends ProductSubmission, Supplier, VisaTexts {
  /** JSON. */
  files: string
}

/** A document required for a visa application. */
interface VisaDocument {
  filename: string
  filetype: string
  fileinfo: string
  /** Number of copies. */
  filenum: number
  /** Sample image, or "". */
  feidemo: string
}

/** Fields that some products lack. */
interface KindFields extends Supplier, VisaTexts {
  maxnum: number
  addnum: number
  feein: string
  feenotin: string
  groupchuxingtime: string
  files: VisaDocument[]
}

/** The publisher's own product, for its form. */
export interface OwnProduct extends Partial<KindFields> {
  id: number
  version: string | null
  statusid: number
  statusremark: string
  wasOnSale: boolean
  /** When orders last changed the quantities in `specs`. */
  stockAt: number
  name: string
  /** HTML. */
  info: string
  /** URLs joined by ";". */
  imgs: string
  /** Continent. The country is `guojia`. Both are "" if none is chosen. */
  diqu: Id
  diquname: string
  guojia: Id
  guojianame: string
  specs: { packageType?: string; departure?: string; roomType?: string; price: number; quantity: number }[]
}

/** The fields that tours and visa services have in common. */
interface ProductDetail {
  id: number
  typeid: number
  statusid: number
  statusremark: string
  addcode: Id
  name: string
  /** Lowest price in yuan. */
  fee: number
  yishou: number
  imgs: string
  info: string
  merchant: {
    userid: Id
    nickname: string
    name: string
    avatar: string
    company: string
    renzhengQy: number
  }
  reviewList: Review[]
  reviewnum: number
  reviewscore: number
  recommendList: Product[]
}

export interface TourDetail extends ProductDetail {
  groupRegistered: number
  groupTotal: number
  groupWaitlist: number
  groupWaitlistTotal: number
  groupchuxingtime: string
  /** End of booking, in epoch ms. */
  leftAt: number | null
  costIncludes: { label: string; content: string }[]
  costExcludes: string
}

export interface VisaDetail extends ProductDetail, VisaTexts {
  files: VisaDocument[]
}

/** A variant of a product: a package of a visa service, or a place of departure and room type of a tour. */
export interface ProductSku {
  id: number
  name: string
  item: string
  fee: number
  stock: number
  /** Free regular seats of a tour; null if unlimited. Further people are on the waiting list. */
  seats: number | null
  /** How many places the user may order now. */
  limit: number
}

export interface CreatedOrder {
  orderno: string
  orderId: number
  /** In yuan. */
  orderfee: number
}

/** An order for a tour or visa service, as the server sends it. */
export interface ProductOrderDetail {
  id: number
  typeId: number
  productId: number
  productName: string
  skuName: string
  skuFee: number
  orderFee: number
  renNum: number
  imgs: string
  chuxingTime: string
  statusId: number
  statusName: string
  travelers: { name: string; cardType: string; cardNo: string; phone: string }[]
  orderNo: string
  /** Documents that a visa service requires. */
  documents: Omit<VisaDocument, 'feidemo'>[]
  gongyingshangId: Id
  /** The person who placed the order. */
  yudingName: string
  yudingPhone: string
  yudingEmail: string
  yudingRemark: string
}

export interface ProductPage extends Page<Product> {
  pageInfo?: { hasMore?: boolean }
}

/** Pages start at 1. */
interface PageQuery {
  page: number
  pageSize: number
}

/** For pages that show errors themselves. */
const SILENT = { silent: true }

/** "/open/durad/pro": group tours and visa services, for buyers. */
export const productApi = {
  getRecommended: (query: PageQuery) => http.get<ProductPage>('/open/durad/pro/recommend', query),

  getVisas: (query: PageQuery) => http.get<ProductPage>('/open/durad/pro/visa', query),

  getTours: (query: PageQuery) => http.get<ProductPage>('/open/durad/pro/group', query),

  getDetail: (id: Id) => http.get<TourDetail | VisaDetail | null>(`/open/durad/pro/detail/${id}`, {}, SILENT),

  getSkus: (id: Id) => http.get<ProductSku[]>(`/open/durad/pro/sku/list/${id}`, {}, SILENT),

  createOrder: (order: object, clientId: string) =>
    http.postJson<CreatedOrder>('/open/durad/pro/order/create', { ...order, clientId }),

  /** Whether the order with this `clientId` has reached the server, and wasn't cancelled or refunded since. */
  hasOrdered: async (clientId: string) =>
    (await http.get<boolean>('/open/durad/pro/order/create', { clientId }, SILENT)).data,
}
