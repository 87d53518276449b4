/*
 * Prepares what the review form needs for an order or a booking: its texts, its cover and the
 * function that submits the review. Two base builders supply what depends on the kind of record,
 * and four exported ones add the wording for a list or a detail page. The form can then call send
 * without knowing which kind it has.
 */
import { type BoughtReview, submitBookReview, submitOrderReview } from '@/api/mine'
import type { BookingRecord, OrderRecord } from '@/api/orders'
import { firstImageUrl } from '@/utils/media/mediaUrl'
import { BOOKING_TYPE } from '#shared/booking'
import { orDash } from './orderTexts'

export const DEFAULT_COVER = '/static/img/createitemimg.png'

/** An order or booking to review, with the texts of the form. */
export interface ReviewSubject {
  /**
   * Prefixed with the kind, because an order and a booking may have the same id.
   */
  key: string
  cover: string
  name: string
  line: string
  hint: string
  /** Label of the star rating. */
  measure: string
  send: (review: BoughtReview) => Promise<{ msg: string }>
}

/**
 * Has no name, since the fallback differs: "订单" in the list, "商品" on the detail page.
 */
const orderSubject = ({ id, imgs }: OrderRecord) => ({
  key: `order-${id}`,
  cover: firstImageUrl(imgs, DEFAULT_COVER),
  // Captures the order's id, so the form passes only the review.
  send: (review: BoughtReview) => submitOrderReview({ orderId: id, ...review }),
})

/**
 * Includes the name, as bookings use the same fallback in both places.
 */
const bookingSubject = ({ id, lordImg, title }: BookingRecord) => ({
  key: `book-${id}`,
  cover: firstImageUrl(lordImg, DEFAULT_COVER),
  name: title || '展会',
  send: (review: BoughtReview) => submitBookReview({ bookId: id, ...review }),
})

export const orderListSubject = (order: OrderRecord): ReviewSubject => ({
  ...orderSubject(order),
  name: order.productName || '订单',
  line: `出行日期：${orDash(order.chuxingTime)}`,
  hint: '展开说说对此次出行的想法吧...',
  measure: '出行体验',
})

export const bookingListSubject = (booking: BookingRecord): ReviewSubject => ({
  ...bookingSubject(booking),
  line: `观展公司：${orDash(booking.comName)}`,
  hint: '展开说说对此次参展的想法吧...',
  measure: '展会体验',
})

/**
 * Shared by orders and bookings on their detail pages; in the lists, each has its own wording.
 */
const DETAIL_TEXTS = { hint: '展开说说对商品的想法吧...', measure: '商品品质' }

export const orderDetailSubject = (order: OrderRecord): ReviewSubject => ({
  ...orderSubject(order),
  name: order.productName || '商品',
  line: `套餐类型：${orDash(order.skuName)}`,
  ...DETAIL_TEXTS,
})

export const bookingDetailSubject = (booking: BookingRecord): ReviewSubject => ({
  ...bookingSubject(booking),
  line: `预定类型：${bookingKind(booking)}`,
  ...DETAIL_TEXTS,
})

/**
 * Booth bookings and sign-ups have their own labels. Other types, tickets among them, miss the
 * lookup and get the ticket label.
 */
export const bookingKind = ({ typeId }: Pick<BookingRecord, 'typeId'>): string =>
  ({ [BOOKING_TYPE.booth]: '展位预定', [BOOKING_TYPE.signUp]: '活动报名' })[typeId] ?? '门票预订'
