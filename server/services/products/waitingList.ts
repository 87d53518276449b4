import { HOUR_MS } from '#shared/durations'
import { NOTICE } from '#shared/messages'
import { REFUND_HOURS } from '#shared/refunds'
import type { Context } from '../../context'
import { type ContentRow, firstPicture } from '../content/content'
import { KIND } from '../content/kinds'
import { titled } from '../noticeTexts'
import { addNotice } from '../notices'
import { departedAt } from '../orders/periods'
import { extendRefunds } from '../orders/refundRights'
import { factsOf } from './facts'

/** Orders for the tour's present dates. Those for earlier ones don't take its seats. */
const PRESENT_ORDERS = `content_id = :id AND leaves_at IS :start_at AND kind = 'product'
  AND status NOT IN('cancelled', 'refunded')`

/** Regular seats that are free. A visa service, or a tour without a maximum, has unlimited ones. */
export function freeSeats({ db }: Pick<Context, 'db'>, { id, kind, data, start_at }: ContentRow): number {
  const seats = Number(factsOf({ data }).maxnum) || 0
  if (kind !== KIND.groupTour || !seats) return Infinity
  const seated = `SELECT ifnull(sum(qty - waiting), 0) FROM orders WHERE ${PRESENT_ORDERS}`
  return Math.max(0, seats - db.value(seated, { id, start_at })!)
}

interface WaitingOrder {
  id: number
  buyer_id: number
  title: string
  waiting: number
}

/**
 * Tours that will take place, until their day of departure begins. Travellers who are still on the waiting list then may have
 * stayed at home, and can have their money back: a later seat would end that right.
 */
const IS_AHEAD = `kind = ${KIND.groupTour} AND deleted_at IS NULL AND ifnull(start_at > :now, 1)
  AND EXISTS(SELECT 1 FROM users u WHERE u.id = content.user_id AND u.deleted_at IS NULL AND u.suspended IS NULL)`

/** Gives free seats to the people on a tour's waiting list, first come, first served, and notifies their buyers. */
export function fillFreeSeats(context: Pick<Context, 'db' | 'now' | 'pushFrame'>, contentId: number): void {
  const { db, now } = context
  const values = { contentId, now: now() }
  const tour = db.get<ContentRow>(`SELECT * FROM content WHERE id = :contentId AND ${IS_AHEAD}`, values)
  if (!tour) return

  const { id, start_at } = tour
  // Too late for the usual refund, but on the waiting list it was possible at any time.
  const isLate = (start_at ?? Infinity) - now() <= REFUND_HOURS * HOUR_MS
  const advice = isLate ? '。如不便参加，可在出行当天结束前申请退款' : ''
  let free = freeSeats(context, tour)
  const next = `SELECT id, buyer_id, title, waiting FROM orders WHERE ${PRESENT_ORDERS} AND waiting > 0 ORDER BY id`
  for (const order of free ? db.all<WaitingOrder>(next, { id, start_at }) : []) {
    const seated = Math.min(free, order.waiting)
    if (!seated) return
    free -= seated
    db.run('UPDATE orders SET waiting = waiting - ? WHERE id = ?', seated, order.id)
    if (isLate) extendRefunds(context, departedAt(start_at), 'id = :id', { id: order.id })
    const left = order.waiting - seated
    const notice = {
      user_id: order.buyer_id,
      type: NOTICE.system,
      title: '订单通知' as const,
      content: `${titled(order.title)}空出名额，您的订单有${seated}人由补位转为正式名额${left ? `，还有${left}人补位中` : ''}${advice}`,
      link: `/pages/create/orderinfo?orderId=${order.id}`,
      img: firstPicture(tour),
    }
    addNotice(context, notice, { isEssential: true })
    context.pushFrame(order.buyer_id, { type: 'order' })
  }
}

/** Gives out the seats that got free while the seller was suspended. */
export const fillSellersFreeSeats = (
  context: Pick<Context, 'db' | 'now' | 'pushFrame'>,
  sellerId: number,
): void =>
  context.db
    .column<number>('SELECT DISTINCT content_id FROM orders WHERE seller_id = ? AND waiting > 0', sellerId)
    .forEach((id) => fillFreeSeats(context, id))
