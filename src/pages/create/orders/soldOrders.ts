import type { SoldOrder } from '@/api/qiyehao'
import { firstImageUrl } from '@/utils/media/mediaUrl'

export const soldCover = (imgs: unknown): string => firstImageUrl(imgs, '/static/img/bg01.png')

/** When it is for, or by which number it goes. */
export function soldLines({ chuxingTime, orderNo }: Partial<SoldOrder>): string[] {
  if (chuxingTime) return [`出行日期：${chuxingTime}`]
  return orderNo ? [`订单号：${orderNo}`] : []
}
