/** What group tours and visa services have in common. */
import { type Id } from './records'

export interface SavedProduct {
  id: number
  statusid: number
}

/** The publisher's own product, with the fields of its form under their names. */
export interface OwnProduct {
  id: number
  statusid: number
  statusremark: string
  name: string
  info: string
  [field: string]: any
}

export interface Sku {
  id: number
  name: string
  item: string
  fee: number
}

export interface CreatedOrder {
  orderno: string
  orderId: number
}

export interface ProductOrder {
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
