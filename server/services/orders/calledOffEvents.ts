import { NOTICE } from '#shared/messages'
import { type ContentRow, firstPicture, linkToContent } from '../content/content'
import { KIND, PRODUCTS } from '../content/kinds'
import { titled } from '../noticeTexts'
import { addEssentialNotices } from '../notices'
import { callOffOrders, resumeOrders } from './calledOff'
import { knownEvent } from './knownEvents'
import { bookingPage, type Guest, notifyGuests } from './notifyGuests'
import { isOver } from './periods'
import { ANYTIME, extendRefunds, NOTICE_PERIOD_MS, TICKETS_OF_EVENT } from './refundRights'
import type { TransitionContext } from './transitions'

/**
 * Call it for deleted content. Unless it is over, this closes unpaid orders, lets guests return their tickets, and tells
 * them.
 */
export function callOffBookings(context: TransitionContext, deleted: ContentRow): void {
  if (PRODUCTS.includes(deleted.kind)) return callOffOrders(context, 'content_id', deleted.id, 'cancelled')
  const known = knownEvent(deleted)
  if (known.deleted_at === null && !isOver(known, context.now())) cancelEvent(context, deleted)
}

function cancelEvent(context: TransitionContext, event: ContentRow): void {
  extendRefunds(context, ANYTIME, TICKETS_OF_EVENT, { id: event.id })
  const textFor = ({ fee, booths }: Guest): string =>
    `已取消${fee || booths ? '，如已付费请联系主办方退款' : ''}`
  notifyGuests(context, event, textFor, bookingPage, event.user_id)
}

/**
 * Cancels activities that are still offline at their start: nobody else would tell the guests. If some have been checked
 * in, the organiser only wanted to end the sign-ups.
 */
export function cancelMissedActivities(context: TransitionContext): void {
  const { db, now } = context
  const missed = db.all<ContentRow>(
    `SELECT * FROM content c WHERE told ->> 'start_at' <= :now AND told ->> 'offline_at' < told ->> 'start_at'
       AND told ->> 'deleted_at' IS NULL AND kind = ${KIND.activity} AND public = 0 AND deleted_at IS NULL AND sold > 0
       AND NOT EXISTS(SELECT 1 FROM orders WHERE content_id = c.id AND kind = 'signup' AND status = 'used')`,
    { now: now() },
  )
  for (const activity of missed)
    db.transaction(() => {
      db.run("UPDATE content SET told = json_set(told, '$.deleted_at', ?) WHERE id = ?", now(), activity.id)
      cancelEvent(context, activity)
      const notice = {
        user_id: activity.user_id,
        type: NOTICE.activity,
        title: '变更通知' as const,
        content: `${titled(activity.title)}到开始时间仍未上架，已自动取消，已报名的人可以退票`,
        link: linkToContent(activity),
        img: firstPicture(activity),
      }
      void addEssentialNotices(context, [notice])
    })
}

/** Texts for guests about the organiser's account. */
const SELLER_NEWS = {
  sellerGone: '的发布者已注销账号',
  suspended: '的发布者已被平台停用',
}

/**
 * The seller's account is deleted or suspended: closes unpaid orders, lets guests return their tickets, and tells them.
 * `keepsContent`: exhibitions and activities stay public.
 */
export function callOffSales(
  context: TransitionContext,
  sellerId: number,
  reason: 'sellerGone' | 'suspended',
  keepsContent: boolean,
): void {
  callOffOrders(context, 'seller_id', sellerId, reason)
  for (const event of sellersEvents(context, sellerId)) {
    extendRefunds(context, ANYTIME, TICKETS_OF_EVENT, { id: event.id })
    const textFor = ({ tickets }: Guest): string =>
      keepsContent ? `${SELLER_NEWS[reason]}${tickets ? '，可随时退票' : ''}` : '已取消'
    notifyGuests(context, event, textFor, bookingPage)
  }
}

/**
 * The seller's account is no longer suspended: resumes the orders, and tells buyers and guests. They were told that they
 * can return their tickets: until the event's end, or at any time if it has begun meanwhile or begins within a day.
 */
export function resumeSales(context: TransitionContext, sellerId: number): void {
  resumeOrders(context, sellerId)
  const { db, now } = context
  for (const event of sellersEvents(context, sellerId)) {
    const { start_at, end_at } = knownEvent(event)
    const isSoon = (start_at ?? 0) - now() < NOTICE_PERIOD_MS
    const until = isSoon ? ANYTIME : (end_at ?? ANYTIME)
    db.run(`UPDATE orders SET refund_until = :until WHERE ${TICKETS_OF_EVENT}`, { id: event.id, until })
    const advice = isSoon ? '也可随时退票' : '结束前未验票的也可以退票'
    const textFor = ({ tickets }: Guest): string =>
      `的发布者已恢复服务，您的预订继续有效${tickets ? `，${advice}` : ''}`
    notifyGuests(context, event, textFor, bookingPage)
  }
}

/** The seller's events with guests that are neither over nor cancelled. */
function sellersEvents(context: TransitionContext, sellerId: number): ContentRow[] {
  const events = context.db.all<ContentRow>(
    `SELECT * FROM content WHERE user_id = ? AND kind IN(${KIND.activity}, ${KIND.exhibition}) AND deleted_at IS NULL
       AND sold > 0`,
    sellerId,
  )
  return events.filter((event) => {
    const known = knownEvent(event)
    return known.deleted_at === null && !isOver(known, context.now())
  })
}
