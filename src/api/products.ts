import { http } from '@/utils/request'
import type { SaveVersionFields } from './publishing'
import { type Id, type Page, type Product, type Review } from './records'

export interface SavedProduct {
  id: number
  statusid: number
}

/** A tour or visa service on its way. The server empties what is missing, so each kind names all that it has. */
export interface ProductSubmission extends SaveVersionFields {
  /** Undefined for a new one. */
  id: number | undefined
  name: string
  /** HTML. */
  info: string
  /** Keys joined by ";". */
  imgs: string
  /** Continent and country. */
  diqu: Id | undefined
  guojia: Id | undefined
  /** JSON. */
  specs: string
  /** 1 asks for a review. */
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

/** A document that an applicant for a visa needs. */
interface VisaDocument {
  filename: string
  filetype: string
  fileinfo: string
  /** How many copies. */
  filenum: number
  /** A picture of it, "" for none. */
  feidemo: string
}

/** Fields that only one kind of product has, or that its publisher may not have filled in yet. */
interface KindFields extends Supplier, VisaTexts {
  maxnum: number
  addnum: number
  feein: string
  feenotin: string
  groupchuxingtime: string
  files: VisaDocument[]
}

/** The publisher's own product, with the fields of its form under their names. */
export interface OwnProduct extends Partial<KindFields> {
  id: number
  version: string | null
  statusid: number
  statusremark: string
  wasOnSale: boolean
  name: string
  /** HTML. */
  info: string
  /** Addresses joined by ";". */
  imgs: string
  /** Continent and country; "" for none. */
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
  /** In yuan, of the cheapest choice. */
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
  /** The moment after which nobody can book it any more. */
  leftAt: number | null
  costIncludes: { label: string; content: string }[]
  costExcludes: string
}

export interface VisaDetail extends ProductDetail, VisaTexts {
  files: VisaDocument[]
}

/** A choice of a product: a package of a visa service, or departure and room of a tour. */
export interface ProductSku {
  id: number
  name: string
  item: string
  fee: number
  /** How many are left. */
  stock: number
}

export interface CreatedOrder {
  orderno: string
  orderId: number
  /** What it costs, in yuan. */
  orderfee: number
}

export interface ProductOrderRequest {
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
  gongyingshangId: Id
  /** Who booked. */
  yudingName: string
  yudingPhone: string
  yudingEmail: string
  yudingRemark: string
}

export interface ProductPage extends Page<Product> {
  pageInfo?: { hasMore?: boolean }
}

/** Pages are counted from 1. */
interface PageQuery {
  page: number
  pageSize: number
}

const SILENT = { silent: true }

/** "/open/durad/pro": group tours and visa services, from the lists to an order. Their pages say what has failed. */
export const productApi = {
  getRecommended: (query: PageQuery) => http.get<ProductPage>('/open/durad/pro/recommend', query),

  getVisas: (query: PageQuery) => http.get<ProductPage>('/open/durad/pro/visa', query),

  getTours: (query: PageQuery) => http.get<ProductPage>('/open/durad/pro/group', query),

  getDetail: (id: Id) => http.get<TourDetail | VisaDetail | null>(`/open/durad/pro/detail/${id}`, {}, SILENT),

  getSkus: (id: Id) => http.get<ProductSku[]>(`/open/durad/pro/sku/list/${id}`, {}, SILENT),

  createOrder: (order: object, clientId: string) =>
    http.postJson<CreatedOrder>('/open/durad/pro/order/create', { ...order, clientId }),

  hasOrdered: async (clientId: string) =>
    (await http.get<boolean>('/open/durad/pro/order/create', { clientId }, SILENT)).data,
}
