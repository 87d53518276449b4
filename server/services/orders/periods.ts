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

/** SQL expression: when the tour of the order "o" is over. A visa service never is. */
export const TOUR_END = `ifnull(o.returns_at + ${DAY_MS}, 9e15)`

/** Whether an activity or exhibition is over. */
export const isOver = ({ end_at }: Partial<Pick<ContentRow, 'end_at'>>, now: number): boolean =>
  (end_at ?? Infinity) <= now
