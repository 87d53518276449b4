import { http } from '@/utils/request'
import { postOnce } from '@/utils/request/idempotency'
import type { ProductOrderRequest } from './products'
import type { Id, Page } from './records'

/** What a list of orders leaves out. */
type DetailField = 'travelers' | 'yudingEmail' | 'yudingRemark'

/** What the user has ordered of a tour or visa service. */
export interface OrderRecord
  extends Omit<ProductOrderRequest, DetailField>, Partial<Pick<ProductOrderRequest, DetailField>> {
  /** The seller has turned down the last wish for a refund. */
  isRefundRefused: boolean
  /** It is paid, and has no review yet. */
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

/** A stand or tickets that the user has booked at an exhibition; the person is whom the organiser asks. */
export interface BookingRecord extends Contact {
  id: number
  /** 1 stand, 2 tickets. */
  typeId: number
  title: string
  /** The exhibition. */
  lordId: number
  lordImg: string
  /** Of a stand. */
  zhanType?: string
  zhanMianJi?: string
  addTime: string
  statusName: string
  visitors?: Contact[]
  gongyingshangId: Id
  canReview: boolean
}

const PAGE_SIZE = 20

/** "/open/mine/order" and "/open/mine/book": the buyer's side. `typeId`: a `PRODUCT_TYPE` or `BOOKING_TYPE`. */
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
