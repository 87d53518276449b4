import type { ContentRow } from '../content/content'
import { KIND, PRODUCTS } from '../content/kinds'
import { lastReentry } from './admission'
import { callOffOrders, NEWS, resumeOrders } from './calledOff'
import { knownEvent } from './knownEvents'
import { type Guest, notifyGuests } from './notifyGuests'
import { isOver } from './periods'
import { extendRefunds, TICKETS_OF_EVENT } from './refundRights'
import type { TransitionContext } from './transitions'

/** Call it for content that was just deleted: closes unpaid orders, and tells guests and buyers, unless it is over. */
export function callOffBookings(context: TransitionContext, deleted: ContentRow): void {
  if (PRODUCTS.includes(deleted.kind)) callOffOrders(context, 'content_id', deleted.id, 'cancelled')
  else if (!isOver(knownEvent(deleted), context.now())) {
    clearCheckIns(context, deleted)
    const textFor = ({ fee, booths }: Guest): string =>
      `${NEWS.cancelled}${fee || booths ? '，如已付费请联系主办方退款' : ''}`
    notifyGuests(context, deleted, textFor, { actor_id: deleted.user_id })
  }
}

/** Clears the check-ins of guests who miss the cancelled event, or its later days: so they can return their tickets. */
function clearCheckIns({ db, now }: TransitionContext, event: ContentRow): void {
  const known = knownEvent(event)
  const missedSince = (known.start_at ?? 0) > now() ? now() : lastReentry(known)
  db.run(`UPDATE orders SET used_at = NULL WHERE ${TICKETS_OF_EVENT} AND used_at <= :missedSince`, {
    id: event.id,
    missedSince,
  })
}

/** The seller's account is deleted or suspended: closes unpaid orders, and tells guests and buyers. */
export function callOffSales(
  context: TransitionContext,
  sellerId: number,
  reason: 'sellerGone' | 'suspended',
): void {
  callOffOrders(context, 'seller_id', sellerId, reason)
  for (const event of sellersEvents(context, sellerId, context.now())) {
    if (reason === 'sellerGone') clearCheckIns(context, event)
    notifyGuests(context, event, ({ tickets }) => `${NEWS[reason]}${tickets ? '，可随时退票' : ''}`)
  }
}

/** The seller's account is no longer suspended: tells buyers and guests, who may have missed the tour or event. */
export function resumeSales(context: TransitionContext, sellerId: number, suspendedAt: number): void {
  resumeOrders(context, sellerId, suspendedAt)
  const now = context.now()
  for (const event of sellersEvents(context, sellerId, suspendedAt)) {
    const { end_at } = knownEvent(event)
    extendRefunds(context, end_at, TICKETS_OF_EVENT, { id: event.id })
    const [news, advice] = isOver({ end_at }, now)
      ? ['但预订的时间已过', '未验票的可在一周内退票']
      : ['您的预订继续有效', '结束前未验票的也可以退票']
    notifyGuests(context, event, ({ tickets }) => `${NEWS.restored}，${news}${tickets ? `，${advice}` : ''}`)
  }
}

/** The seller's events with guests that weren't over at `since`. */
function sellersEvents({ db }: TransitionContext, sellerId: number, since: number): ContentRow[] {
  const events = db.all<ContentRow>(
    `SELECT * FROM content WHERE user_id = ? AND kind IN(${KIND.activity}, ${KIND.exhibition}) AND deleted_at IS NULL
       AND sold > 0`,
    sellerId,
  )
  return events.filter((event) => !isOver(knownEvent(event), since))
}
