/*
 * Requests for visa services, from both sides: publishers maintain them, customers read about them
 * and order them. The methods keep no state and return the promise of `http`, so errors reach the
 * caller.
 */
import { http, type RequestOptions } from '@/utils/request'
import type {
  CreatedOrder,
  OwnProduct,
  ProductOrderDetail,
  SavedProduct,
  ProductSku,
  VisaProduct,
} from './products'
import type { Id, ReviewPage, ReviewQuery } from './records'

/** "/open/visa": visa services. */
export const visaApi = {
  save: (visa: VisaProduct) => http.post<SavedProduct>('/open/visa/save', visa),

  /** For the publisher's form, which shows errors itself. */
  getDetail: (id: Id) => http.get<OwnProduct>('/open/visa/detail', { id }, { silent: true }),

  delete: (id: Id) => http.post<null>('/open/visa/delete', { id }),

  getPublicDetail: (id: Id, options?: RequestOptions) =>
    http.get<{ content: string }>('/open/visa/publicDetail', { id }, options),

  getSkus: (id: Id) => http.get<ProductSku[]>('/open/visa/skus', { id }),

  createOrder: (order: object) => http.post<CreatedOrder>('/open/visa/order', order),

  getOrderDetail: (orderId: Id) => http.get<ProductOrderDetail>('/open/visa/order/detail', { orderId }),

  // Without a query, the first ten reviews of all kinds are requested. Zero and empty values count
  // as missing too: `page: 0` becomes 1.
  getReviews: (id: Id, { page, pageSize, filter }: ReviewQuery = {}) =>
    http.get<ReviewPage>('/open/visa/reviews', {
      id,
      page: page || 1,
      pageSize: pageSize || 10,
      filter: filter || 'all',
    }),
}
