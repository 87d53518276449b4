/*
 * Loads the orders of a seller's customers and converts three kinds of records into one shape, so
 * that a single card can show them all. Each tab has a loader that takes a page number, fetches
 * that page and maps its rows through saleOfProduct, saleOfBooking or saleOfSignUp. The result has
 * the form that paged lists expect. Wording, links and the way to contact the buyer are settled
 * during the conversion.
 */
import {
  type ActivityOrderRecord,
  type PublisherBookingRecord,
  qiyehaoApi,
  type SoldOrderRecord,
} from '@/api/qiyehao'
import type { Id, Page } from '@/api/records'
import type { ListPage } from '@/components/list/pagedListMixin'
import { firstImageUrl } from '@/utils/media/mediaUrl'
import { activityUrl, exhibitionUrl } from '@/utils/page/open'
import type { PageUrl } from '@/platform/navigation'
import { BOOKING_TYPE } from '#shared/booking'
import { PRODUCT_TYPE } from '#shared/kinds'
import { SALE_STATE } from '#shared/orderStates'
import { priceOf, soldOrderTone, type Tone } from './orderTexts'

/** An order, booking or sign-up of a buyer, as the seller's card shows it. */
export interface Sale {
  id: Id
  card: { cover: string; title: string; lines: string[]; status: string; tone: Tone; price?: string }
  url: PageUrl
  /** Buyers of tours and visas are contacted by phone, others by chat. */
  contact: { text: string; phone: string } | { text: string; userId: Id }
  /** Page with the details that visitors or participants have entered. A tour's order is that page itself. */
  detailsUrl?: PageUrl
  /**
   * Set only for tours and visas; for bookings and sign-ups it stays undefined.
   */
  canDelete?: boolean
}

export const soldCover = (imgs: unknown): string => firstImageUrl(imgs, '/static/img/bg01.png')

/** Travel date, or else the order number. */
export function soldLines({ chuxingTime, orderNo }: SoldOrderRecord, numberLabel = '订单号：'): string[] {
  // With a date, the order number isn't shown at all. With neither, the result is empty, so
  // callers can spread it without getting a blank line.
  if (chuxingTime) return [`出行日期：${chuxingTime}`]
  return orderNo ? [numberLabel + orderNo] : []
}

const NUMBER_LABEL = '订单号: '

/**
 * Lets optional parts be listed plainly: missing ones vanish instead of leaving blank lines or
 * stray separators.
 */
const nonEmpty = (...texts: string[]): string[] => texts.filter(Boolean)

/**
 * The second line joins the name and the number of people, as in "A · 3人". If one is missing, the
 * separator goes too; if both are, the outer nonEmpty removes the line. The order can be deleted
 * once it is cancelled.
 */
const saleOfProduct = (order: SoldOrderRecord): Sale => ({
  id: order.id,
  card: {
    cover: soldCover(order.imgs),
    title: order.productName || '商品',
    lines: [
      ...soldLines(order, NUMBER_LABEL),
      ...nonEmpty(nonEmpty(order.yudingName, order.renNum ? `${order.renNum}人` : '').join(' · ')),
    ],
    status: order.statusName,
    tone: soldOrderTone(order.statusId),
    price: priceOf(order.orderFee),
  },
  url: `/pages/create/orderinfo?orderId=${order.id}`,
  contact: { text: '联系买家', phone: order.yudingPhone },
  canDelete: order.statusId === SALE_STATE.cancelled,
})

/**
 * Sign-ups use this link as well, with their order id as bookId.
 */
const detailsUrl = (bookId: Id): PageUrl => `/pages/create/orderinfo?type=book&bookId=${bookId}`

/**
 * Falls back from the visitor's name to the nickname. The tone is fixed, whatever the status, and
 * there is no price. The card links to the exhibition, with the visitors' details on a separate
 * page.
 */
const saleOfBooking = (booking: PublisherBookingRecord): Sale => ({
  id: booking.id,
  card: {
    cover: soldCover(booking.lordImg),
    title: booking.lordName || '展会',
    lines: nonEmpty(
      booking.visitorName || booking.nickname,
      booking.comname,
      nonEmpty(booking.zhantype, booking.zhanmianji).join(' '),
    ),
    status: booking.statusName || '已预订',
    tone: 'good',
  },
  url: exhibitionUrl(booking.lordId),
  detailsUrl: detailsUrl(booking.id),
  contact: { text: '联系预订人', userId: booking.userId },
})

/**
 * Shows the start time, or the order number if there is none. The state is in "status" here, not
 * in "statusId" as for products.
 */
const saleOfSignUp = (order: ActivityOrderRecord): Sale => ({
  id: order.id,
  card: {
    cover: soldCover(order.coverImage),
    title: order.productName || '活动',
    lines: nonEmpty(
      order.startTime ? `活动时间：${order.startTime}` : NUMBER_LABEL + order.orderNo,
      order.buyerName,
    ),
    status: order.statusName,
    tone: soldOrderTone(order.status),
    price: priceOf(order.fee),
  },
  url: activityUrl(order.productId),
  detailsUrl: detailsUrl(order.id),
  contact: { text: '联系买家', userId: order.buyerId },
})

/**
 * Converts the rows but takes hasMore from the server, since the number of rows alone doesn't tell
 * whether another page follows.
 */
const salesOf = <Row>({ data }: { data: Page<Row> }, toSale: (row: Row) => Sale): ListPage<Sale> => ({
  rows: data.list.map(toSale),
  hasMore: data.hasMore,
})

/**
 * The outer call fixes the product type when the tabs are defined; the inner function makes a
 * request for each page that is asked for.
 */
const productSalesLoader = (typeId: number) => async (page: number) =>
  salesOf(await qiyehaoApi.getSoldOrders('all', page, undefined, typeId), saleOfProduct)

/**
 * Works like productSalesLoader, but for exhibition bookings, whose type tells tickets from
 * booths.
 */
const bookingSalesLoader = (typeId: number) => async (page: number) =>
  salesOf(await qiyehaoApi.getPublisherBookOrders(typeId, page), saleOfBooking)

/** Tabs of the seller's orders. */
export const SOLD_ORDER_KINDS = [
  { key: 'group', text: '展团订单', load: productSalesLoader(PRODUCT_TYPE.groupTour) },
  { key: 'visa', text: '签证订单', load: productSalesLoader(PRODUCT_TYPE.visa) },
  { key: 'ticket', text: '展会门票', load: bookingSalesLoader(BOOKING_TYPE.ticket) },
  { key: 'booth', text: '展位预定', load: bookingSalesLoader(BOOKING_TYPE.booth) },
  {
    key: 'activity',
    text: '活动订单',
    // Needs no type, so it isn't built by a factory like the other loaders.
    load: async (page: number) => salesOf(await qiyehaoApi.getActivityOrders('all', '', page), saleOfSignUp),
  },
]
