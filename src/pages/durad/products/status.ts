import { PRODUCT_STATE as STATE } from '#shared/states'
import type { ProductKind } from './kinds'

export interface ProductStatus {
  statusid: number
  /** Reason for a rejection. */
  remark: string
  isPreview: boolean
  isOfflinePreview: boolean
}

/** Line above the preview of a product. `statusNotice` reports a rejection and its reason. */
export function previewText({ noun }: ProductKind, { statusid, isOfflinePreview }: ProductStatus): string {
  if (statusid === STATE.offlineInReview) return `${noun}已下架，正在审核中，此页面为预览，仅自己可见`
  if (isOfflinePreview || statusid === STATE.offline) return `${noun}已下架，此页面为预览，仅自己可见`
  return '此页面为预览，仅自己可见'
}

/** Notice for the publisher above a product that isn't public yet. In a preview, it only reports a rejection. */
export function statusNotice({ key }: ProductKind, { statusid, remark, isPreview }: ProductStatus): string {
  const isVisa = key === 'visa'
  if (statusid === STATE.rejected && isVisa)
    return `签证商品审核未通过${isPreview ? '' : '，仅自己观看'}${remark && `（驳回原因：${remark}）`}`
  if (statusid === STATE.rejected) return `审核未通过${remark ? `：${remark}` : '，请修改后重新提交审核'}`
  if (isPreview) return ''
  if (statusid === STATE.draft)
    return isVisa ? '签证商品未发布，仅自己观看' : '数据未提交审核，页面仅自己预览'
  if (statusid === STATE.inReview)
    return isVisa ? '签证商品审核中，可预览，暂不可下单' : '数据待审核，页面仅供预览'
  return ''
}
