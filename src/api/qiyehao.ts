import { http } from '@/utils/request'
import { postOnce } from '@/utils/request/idempotency'
import type { Activity, Id, Page } from './records'

/** A product (tour or visa service) or an exhibition. */
export type ListingType = 'shangpin' | 'zhan'

export interface EnterpriseDashboard {
  shop: { shopName: string; avatar: string }
  stats: {
    visitors: number
    payAmount: number
    payOrders: number
    totalProducts: number
    onlineProducts: number
  }
}

export interface QiyehaoListItem {
  id: number
  lordid: number
  name: string
  imgs: string
  addTime: string
  /** Number of viewers of a product, or of followers of an exhibition. */
  lick: number
  /** Some followers of an exhibition. */
  avatars: string[]
  /** `PRODUCT_TYPE`, or 0 for an exhibition. */
  typeId: number
  /** `PRODUCT_STATE`, or `POST_STATE` for an exhibition. */
  statusId: number
  statusName: string
  statusRemark: string
  fee: number
}

export interface SoldOrderRecord {
  id: number
  orderId: number
  orderNo: string
  productName: string
  imgs: string
  chuxingTime: string
  /** The person who placed the order. */
  yudingName: string
  yudingPhone: string
  renNum: number
  orderFee: number
  statusId: number
  statusName: string
}

/** A booking of a booth or tickets at one of the enterprise's exhibitions. */
export interface PublisherBookingRecord {
  id: number
  lordId: number
  lordName: string
  lordImg: string
  userId: number
  nickname: string
  /** Visitor, or contact person of a booth. */
  visitorName: string
  statusName: string
  comname: string
  zhantype: string
  zhanmianji: string
}

export interface ActivityOrderRecord {
  id: number
  productId: number
  productName: string
  coverImage: string
  startTime: string
  orderNo: string
  fee: number
  status: number
  statusName: string
  buyerId: number
  buyerName: string
}

/** "/open/qiyehao": listings and sales of an enterprise account (柏舟号). */
export const qiyehaoApi = {
  getDashboard: () => http.get<EnterpriseDashboard>('/open/qiyehao/dashboard'),

  getProducts: (status?: string, type?: string, page?: number, pageSize?: number, query: object = {}) =>
    http.get<Page<QiyehaoListItem>>('/open/qiyehao/products', {
      status: status || 'published',
      type: type || 'all',
      page: page || 1,
      pageSize: pageSize || 10,
      ...query,
    }),

  onlineProduct: (productId: Id, type?: ListingType) =>
    http.post<null>('/open/qiyehao/products/online', { productId, type: type || 'shangpin' }),

  /** Submits a product for review. */
  submitProduct: (productId: Id) =>
    http.post<{ statusId: number }>('/open/qiyehao/products/submit', { productId }),

  /** Withdraws a product from review. */
  withdrawProduct: (productId: Id) =>
    http.post<{ statusId: number }>('/open/qiyehao/products/withdraw', { productId }),

  offlineProduct: (productId: Id, type?: ListingType) =>
    http.post<null>('/open/qiyehao/products/offline', { productId, type: type || 'shangpin' }),

  /** People who would lose their booking if the offer is deleted. */
  countBookedPeople: (productId: Id) => http.get<number>('/open/qiyehao/products/booked', { productId }),

  deleteProduct: (productId: Id, type?: ListingType) =>
    http.post<null>('/open/qiyehao/products/delete', { productId, type: type || 'shangpin' }),

  getSoldOrders: (status?: string, page?: number, pageSize?: number, typeId?: number) =>
    http.get<Page<SoldOrderRecord>>('/open/qiyehao/orders/sold', {
      status: status || 'all',
      page: page || 1,
      pageSize: pageSize || 10,
      typeId: typeId || 0,
    }),

  deleteOrder: (orderId: Id) => postOnce<null>('/open/qiyehao/orders/sold/delete', { orderId }),

  getAftersaleOrders: (status?: string, page?: number, pageSize?: number) =>
    http.get<Page<SoldOrderRecord>>('/open/qiyehao/orders/aftersale', {
      status: status || 'all',
      page: page || 1,
      pageSize: pageSize || 10,
    }),

  confirmRefund: (orderId: Id) => postOnce<null>('/open/qiyehao/orders/aftersale/confirm', { orderId }),

  rejectRefund: (orderId: Id) => postOnce<null>('/open/qiyehao/orders/aftersale/reject', { orderId }),

  deleteAftersaleOrder: (orderId: Id) => postOnce<null>('/open/qiyehao/orders/aftersale/delete', { orderId }),

  getPublisherBookOrders: (typeId?: number, page?: number, pageSize?: number) =>
    http.get<Page<PublisherBookingRecord>>('/open/qiyehao/orders/book', {
      typeId: typeId || 0,
      page: page || 1,
      pageSize: pageSize || 10,
    }),

  getActivityOrders: (category?: string, keyword?: string, page?: number, pageSize?: number) =>
    http.get<Page<ActivityOrderRecord>>('/open/api/activity/publisher-orders', {
      category: category || 'all',
      keyword: keyword || '',
      page: page || 1,
      pageSize: pageSize || 10,
    }),

  getMyActivities: (keyword?: string) =>
    http.get<Page<Activity>>('/open/api/activity/my-activities', { keyword: keyword || '' }),
}
