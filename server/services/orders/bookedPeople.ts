import { DAY_MS } from '#shared/durations'
import type { Context } from '../../context'

/**
 * Number of people with orders, bookings or sign-ups for what the user offers and what isn't over. They lose something
 * if the user deletes it. `contentId`: only for this entry; 0 for all.
 */
export const countBookedPeople = ({ db, now }: Context, me: number, contentId = 0): number =>
  db.value(
    `SELECT ifnull(sum(o.qty), 0) FROM orders o JOIN content c ON c.id = o.content_id
     WHERE o.seller_id = :me AND o.buyer_id <> :me AND (:contentId = 0 OR o.content_id = :contentId)
       AND o.status IN('unpaid', 'open', 'refunding') AND c.deleted_at IS NULL
       AND ifnull(CASE o.kind WHEN 'product' THEN o.returns_at + ${DAY_MS} ELSE c.end_at END, 9e15) > :now`,
    { me, contentId, now: now() },
  )!
