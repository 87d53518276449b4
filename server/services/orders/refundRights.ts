// Who can have their money or ticket back, and until when. `docs/orders.md` has the table.
import { DAY_MS, HOUR_MS } from '#shared/durations'
import { REFUND_HOURS } from '#shared/refunds'
import type { Context } from '../../context'
import { KIND } from '../content/kinds'
import { KNOWN_EVENTS } from './knownEvents'
import { ORDER_END } from './periods'

/** Why a tour, visa service or event doesn't take place for its buyers: then a refund has no deadline, and can't be refused. */
export type CallOffReason = 'cancelled' | 'sellerGone' | 'suspended'

/**
 * SQL expression: the `CallOffReason` of the order "o" for the content "c", or NULL. It isn't stored, so a restored seller
 * goes on where they were. What happens after the order's end changes nothing. Deleting a visa service only ends its sale.
 */
export const CALLED_OFF = `(SELECT CASE WHEN seller.deleted_at < ${ORDER_END} THEN 'sellerGone'
    WHEN c.deleted_at < ${ORDER_END} AND (c.kind <> ${KIND.visa} OR o.status IN('unpaid', 'cancelled')) THEN 'cancelled'
    WHEN seller.suspended_at < ${ORDER_END} THEN 'suspended' END
  FROM users seller WHERE seller.id = o.seller_id)`

/** How long refunds are possible after the end, if buyers or guests had no chance before. */
export const LATE_REFUND_MS = 7 * DAY_MS

/** SQL expression: the usual deadline for a refund of the order "o". */
const USUAL_DEADLINE = `ifnull(iif(o.kind = 'product', o.leaves_at, c.start_at), ${ORDER_END}) - ${REFUND_HOURS * HOUR_MS}`

/**
 * SQL expression: until when the order "o" can be refunded, or its ticket returned. After the end, one refusal is final.
 * While an event is offline, its guests can't open its page, and don't know whether it takes place.
 */
const REFUND_UNTIL = `CASE WHEN ${CALLED_OFF} IS NOT NULL THEN 9e15 WHEN o.refused_at >= ${ORDER_END} THEN 0
  ELSE max(${USUAL_DEADLINE}, ifnull(o.refund_until, 0), iif(o.waiting > 0, ${ORDER_END} + ${LATE_REFUND_MS}, 0),
    iif(o.refused_at IS NOT NULL OR o.kind <> 'product' AND c.offline_at IS NOT NULL, ${ORDER_END}, 0)) END`

/** SQL columns of `RefundRight`. */
export const REFUND_RIGHT = `${REFUND_UNTIL} AS refundUntil, ${USUAL_DEADLINE} AS usualDeadline`

export interface RefundRight {
  refundUntil: number
  /** The deadline if nothing had happened. */
  usualDeadline: number
}

/** Whether a refund is possible, also after the usual deadline. */
export const hasLateRefund = ({ refundUntil, usualDeadline }: RefundRight, now: number): boolean =>
  refundUntil > Math.max(now, usualDeadline)

/** SQL condition: the valid tickets for the event ":id" in the table `orders`. */
export const TICKETS_OF_EVENT = "content_id = :id AND kind IN('signup', 'ticket') AND status = 'open'"

/**
 * Extends the right to a refund until the `end`, or for a week if that is over. It is never shortened. Call it in the moment
 * in which buyers or guests are told of a change. `condition`: an SQL condition for the table `orders`, with `values`.
 */
export const extendRefunds = (
  { db, now }: Pick<Context, 'db' | 'now'>,
  end: number | null,
  condition: string,
  values: object,
): void =>
  void db.run(`UPDATE orders SET refund_until = max(ifnull(refund_until, 0), :until) WHERE ${condition}`, {
    ...values,
    until: (end ?? 0) > now() ? end : now() + LATE_REFUND_MS,
  })

export const callOffReason = ({ db }: Pick<Context, 'db'>, orderId: number): CallOffReason | null =>
  db.value<CallOffReason | null>(
    `SELECT ${CALLED_OFF} FROM orders o JOIN ${KNOWN_EVENTS} c ON c.id = o.content_id WHERE o.id = ?`,
    orderId,
  ) ?? null
