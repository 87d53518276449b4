import { DAY_MS } from '#shared/durations'
import type { ContentRow } from '../content/content'

// Tours leave and return on days, which are stored as the moments in which they begin. A tour can be ordered until its
// first day ends, and is over when its last day ends. The SQL needs ":now".

/** When a tour has left: then it can't be ordered any more. */
export const departedAt = (firstDay: number | null): number | null => firstDay && firstDay + DAY_MS

export const hasLeft = (firstDay: number | null, now: number): boolean =>
  (departedAt(firstDay) ?? Infinity) <= now

/** SQL condition: the row of `content` is no tour that has left. */
export const NOT_LEFT = `ifnull(start_at + ${DAY_MS} > :now, 1)`

/** How long after its payment an order for a visa service ends: half a year, as its notices say. */
export const VISA_PERIOD_MS = 182 * DAY_MS

/**
 * SQL expression: the end of the order "o" for the content "c", a row of `KNOWN_EVENTS`. That is the tour's last day, half a
 * year after the payment of a visa service, or the end of the event. All rights and personal data follow it.
 */
export const ORDER_END = `ifnull(iif(o.kind = 'product', o.returns_at + ${DAY_MS}, c.end_at), 9e15)`

/** Whether an activity or exhibition is over. */
export const isOver = ({ end_at }: Partial<Pick<ContentRow, 'end_at'>>, now: number): boolean =>
  (end_at ?? Infinity) <= now
