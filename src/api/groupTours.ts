/*
 * Wraps the endpoints for group tours, one request per method, and hands back the promise of
 * `http` as it is. The object keeps no state, so calls depend on each other only through the ids
 * that the caller passes.
 */
import { http, type RequestOptions } from '@/utils/request'
import type {
  CreatedOrder,
  OwnProduct,
  ProductOrderDetail,
  SavedProduct,
  ProductSku,
  GroupTourProduct,
} from './products'
import type { Id, ReviewPage, ReviewQuery } from './records'

/** "/open/group": group tours. */
export const groupApi = {
  save: (tour: GroupTourProduct) => http.post<SavedProduct>('/open/group/save', tour),

  /** For the publisher's form, which shows errors itself. */
  getDetail: (id: Id) => http.get<OwnProduct>('/open/group/detail', { id }, { silent: true }),

  delete: (id: Id) => http.post<null>('/open/group/delete', { id }),

  offline: (id: Id) => http.post<null>('/open/group/offline', { id }),

  getPublicDetail: (id: Id, options?: RequestOptions) =>
    http.get<{ content: string; addnum?: number }>('/open/group/publicDetail', { id }, options),

  getSkus: (id: Id) => http.get<ProductSku[]>('/open/group/skus', { id }),

  // `||` replaces 0 and an empty filter as well as missing values: `getReviews(5, { page: 0 })`
  // asks for page 1 with 20 reviews and the filter "all". The address lies outside "/open/group".
  getReviews: (id: Id, { page, pageSize, filter }: ReviewQuery = {}) =>
    http.get<ReviewPage>('/open/durad/pro/reviews', {
      id,
      page: page || 1,
      pageSize: pageSize || 20,
      filter: filter || 'all',
    }),

  createOrder: (order: object) => http.post<CreatedOrder>('/open/group/order', order),

  getOrderDetail: (orderId: Id) => http.get<ProductOrderDetail>('/open/group/order/detail', { orderId }),
}
