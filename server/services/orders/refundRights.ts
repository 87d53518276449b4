import { DAY_MS } from '#shared/durations'
import type { Context } from '../../context'
import type { OrderRow } from './transitions'

/** Value of `refund_until`: a refund can be requested until the money is settled. */
export const ANYTIME = 9e15

/** The usual deadline is this long before the start. */
export const NOTICE_PERIOD_MS = DAY_MS

/**
 * Until when a refund can be requested: the usual deadline, or `refund_until` if the buyer was told a later one. It isn't
 * worked out from how things stand now, or the next change would take back what was promised.
 */
export const refundDeadline = (
  start: number | null,
  { refund_until }: Pick<OrderRow, 'refund_until'>,
): number => Math.max((start ?? Infinity) - NOTICE_PERIOD_MS, refund_until ?? 0)

/** SQL condition: the valid tickets for the event ":id" in the table `orders`. */
export const TICKETS_OF_EVENT = "content_id = :id AND kind IN('signup', 'ticket') AND status = 'open'"

/**
 * Extends the right to a refund; it is never shortened. Call it in the moment in which the buyers are told.
 * `condition`: an SQL condition for the table `orders`, with `values`.
 */
export const extendRefunds = (
  { db }: Pick<Context, 'db'>,
  until: number,
  condition: string,
  values: object,
): void =>
  void db.run(`UPDATE orders SET refund_until = max(ifnull(refund_until, 0), :until) WHERE ${condition}`, {
    ...values,
    until,
  })
