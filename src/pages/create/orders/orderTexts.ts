/*
 * Derives the wording and colours of orders from their records, for buyers and sellers. Status
 * labels come from tables keyed by state, but the server's text wins when a service was called off
 * or the buyer is on a waiting list, and it fills in for states without a label. Hints follow a
 * fixed order of precedence, and amounts are formatted by helpers that tell zero from a missing
 * value.
 */
import type { OrderRecord } from '@/api/orders'
import { momentText } from '@/utils/text/momentText'
import { formatPrice } from '@/utils/text/price'
import { ORDER_STATE, SALE_STATE } from '#shared/orderStates'

/** Events after which an order may have changed. The second one is the fallback while the WebSocket is down. */
export const ORDER_CHANGE_EVENTS = ['bz:order-changed', 'bz:unread-poll'] as const

/** Colour of a status: waiting for a payment or refund, active, successful, or no longer active. */
export type Tone = 'warm' | 'brand' | 'good' | 'over'

/**
 * Keys of objects are strings, so a status matches whether it is a number or a numeric string.
 * States left out, such as a refund in progress, show the server's text.
 */
const STATUS_LABELS: Record<string, string> = {
  [ORDER_STATE.unpaid]: '待支付',
  [ORDER_STATE.open]: '待出行',
  [ORDER_STATE.done]: '已完成',
  [ORDER_STATE.cancelled]: '已取消',
  [ORDER_STATE.refunded]: '已退款',
}
/**
 * Adds two states for the detail page; the list shows the server's text for them.
 */
const DETAIL_STATUS_LABELS: Record<string, string> = {
  ...STATUS_LABELS,
  [ORDER_STATE.closed]: '已关闭',
  [ORDER_STATE.finished]: '已完成',
}

/**
 * Used by statusHint only when no special circumstance applies.
 */
const STATUS_HINTS: Record<string, string> = {
  [ORDER_STATE.unpaid]: '请尽快向商家付款并告知订单号，超时订单将自动取消',
  [ORDER_STATE.open]: '期待您的出行',
  [ORDER_STATE.done]: '交易完成，期待您的下次出行',
  [ORDER_STATE.cancelled]: '该订单已取消',
  [ORDER_STATE.refunded]: '退款已处理，如有疑问请联系客服',
  [ORDER_STATE.closed]: '该订单已关闭',
  [ORDER_STATE.finished]: '交易完成，期待您的下次出行',
  [ORDER_STATE.refunding]: '退款申请已提交，请等待商家处理',
}

type OrderStatus = Pick<OrderRecord, 'statusId' | 'statusName' | 'isCalledOff' | 'waitingNum'>

/** The server's text is more exact than the label. */
const hasOwnText = ({ isCalledOff, waitingNum }: OrderStatus): boolean => Boolean(isCalledOff || waitingNum)

/** Status in the buyer's list. States without a label show the server's text. */
export const listStatus = (order: OrderStatus): string =>
  (!hasOwnText(order) && STATUS_LABELS[order.statusId]) || order.statusName || String(order.statusId)

export const detailStatus = (order: OrderStatus): string =>
  (!hasOwnText(order) && DETAIL_STATUS_LABELS[order.statusId]) || (order.statusName ?? '')

/**
 * The first match wins, so the order of the checks matters. A payment deadline comes before
 * everything else, and the table of hints is reached only if no flag applies.
 */
export function statusHint({
  statusId,
  isRefundRefused,
  isCalledOff,
  waitingNum,
  canRefundLate,
  isSellerGone,
  payBy,
}: Pick<
  OrderRecord,
  'statusId' | 'isRefundRefused' | 'isCalledOff' | 'waitingNum' | 'canRefundLate' | 'isSellerGone' | 'payBy'
>): string {
  // The slice drops the year and the seconds: "2030-05-01 18:30:00" would become "05-01 18:30".
  if (payBy) return `请在${momentText(payBy).slice(5, 16)}前向商家付款并告知订单号，超时订单将自动取消`
  if (isCalledOff) return '服务已停止，您可以随时申请退款'
  // Without a seller, the usual hint to wait for the seller would be misleading, so this state
  // gets its own.
  if (isSellerGone && Number(statusId) === ORDER_STATE.refunding) return '退款申请已提交，请等待平台处理'
  if (isRefundRefused) return '商家未同意退款，如有疑问请联系客服'
  if (waitingNum) return `${waitingNum}人补位中，有名额时会通知您`
  // An unknown state gives an empty hint.
  if (!canRefundLate) return STATUS_HINTS[statusId] ?? ''
  // A late refund for a completed order is only meant for trips that didn't take place, hence the
  // different text.
  return Number(statusId) === ORDER_STATE.done ? '如未成行，您可以申请退款' : '您现在可以申请退款'
}

export function boughtOrderTone({
  statusId,
  isCalledOff,
}: Pick<OrderRecord, 'statusId' | 'isCalledOff'>): Tone {
  // Compared as numbers, because the status may arrive as a string.
  const waits: number[] = [ORDER_STATE.unpaid, ORDER_STATE.refunding]
  if (isCalledOff || waits.includes(Number(statusId))) return 'warm'
  // A completed purchase is "over" for the buyer, while the same stage is "good" for the seller.
  return Number(statusId) === ORDER_STATE.open ? 'brand' : 'over'
}

const SELLER_TONES: Record<string, Tone> = {
  [SALE_STATE.unpaid]: 'warm',
  [SALE_STATE.open]: 'brand',
  [SALE_STATE.done]: 'good',
  [SALE_STATE.refunding]: 'warm',
}

/**
 * States missing from the table, such as cancelled ones, get "over".
 */
export const soldOrderTone = (statusId: unknown): Tone => SELLER_TONES[String(statusId)] ?? 'over'

/** Formats an amount with two decimals or none: "1000", "333.30". Other texts stay unchanged. */
export function feeText(fee: unknown): string {
  // Has to come first, since Number('') and Number(null) are 0 and would show a missing fee as
  // "0".
  if (fee === undefined || fee === null || fee === '') return ''
  const yuan = Number(fee)
  if (!Number.isFinite(yuan)) return String(fee)
  return Number.isInteger(yuan) ? String(yuan) : yuan.toFixed(2)
}

export function unitFeeText({ skuFee, orderFee, renNum }: Partial<OrderRecord>): string {
  // A unit price of 0 is valid, so only undefined and null fall through to the division.
  if (skuFee !== undefined && skuFee !== null) return feeText(skuFee)
  // Testing renNum avoids dividing by zero: 1000 for 3 people gives "333.33", for 0 people "".
  return orderFee === undefined || orderFee === null || !renNum ? '' : feeText(orderFee / renNum)
}

/**
 * Only the number 0 reads as free. Unlike feeText, this adds the currency sign and leaves the
 * decimals to formatPrice.
 */
export const priceOf = (fee: unknown): string => (fee === 0 ? '免费' : `¥${formatPrice(fee)}`)

const DASH = '-'
/**
 * Any falsy value becomes the dash, including the number 0.
 */
export const orDash = (value: unknown): string => String(value || DASH)
