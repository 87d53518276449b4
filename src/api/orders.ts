import { http } from '@/utils/request'
import { postOnce } from '@/utils/request/idempotency'
import type { ProductOrderDetail } from './products'
import type { Id, Page } from './records'

/** Fields that only the detail reply has. */
type DetailField = 'travelers' | 'documents' | 'orderNo' | 'yudingEmail' | 'yudingRemark'

/** The user's order for a tour or visa service. */
export interface OrderRecord
  extends Omit<ProductOrderDetail, DetailField>, Partial<Pick<ProductOrderDetail, DetailField>> {
  /** The seller has refused the latest refund request. */
  isRefundRefused: boolean
  /** When an unpaid order expires. Only the detail reply has it. */
  payBy?: string
  /** Paid, but the tour or service won't be provided. `statusName` says why. */
  isCalledOff?: boolean
  /** The operator answers refund requests, since the seller can't. */
  isSellerGone?: boolean
  /** People of this order who are on the tour's waiting list. `statusName` says so, too. */
  waitingNum?: number
  /** A refund can also be requested after the usual deadline, such as for a tour that has other dates. */
  canRefundLate?: boolean
  /** Paid and not reviewed yet. */
  canReview: boolean
}

interface Contact {
  comName: string
  lxrName: string
  lxrPhone: string
  cardType: string
  cardNo: string
  email: string
}

/** The user's booking of a booth or tickets at an exhibition, with the contact person. */
export interface BookingRecord extends Contact {
  id: number
  /** One of `BOOKING_TYPE`. */
  typeId: number
  title: string
  /** The exhibition. */
  lordId: number
  lordImg: string
  /** Type and area of a booth. */
  zhanType?: string
  zhanMianJi?: string
  addTime: string
  /** When and where the event takes place. */
  eventTime: string
  place: string
  /** Price in yuan. That of a booth is agreed outside the app. */
  fee: number
  statusName: string
  visitors?: Contact[]
  gongyingshangId: Id
  canReview: boolean
}

const PAGE_SIZE = 20

/** Orders and bookings, for the buyer. `typeId`: a `PRODUCT_TYPE` or `BOOKING_TYPE`. */
export const orderApi = {
  getOrders: (typeId: number, page: number, status = 'all') =>
    http.get<Page<OrderRecord>>('/open/mine/order', { status, typeId, page, pageSize: PAGE_SIZE }),

  getOrder: (orderId: Id) => http.get<OrderRecord>('/open/mine/order/detail', { orderId }),

  cancel: (orderId: Id) => postOnce<null>('/open/mine/order/cancel', { orderId }),

  askRefund: (orderId: Id) => postOnce<null>('/open/mine/order/refund', { orderId }),

  deleteOrder: (orderId: Id) => postOnce<null>('/open/mine/order/delete', { orderId }),

  getBookings: (typeId: number, page: number) =>
    http.get<Page<BookingRecord>>('/open/mine/book/list', { typeId, page, pageSize: PAGE_SIZE }),

  getBooking: (bookId: Id) => http.get<BookingRecord>('/open/mine/book/detail', { bookId }),

  deleteBooking: (bookId: Id) => postOnce<null>('/open/mine/book/delete', { bookId }),
}
