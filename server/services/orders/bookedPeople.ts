import type { Context } from '../../context'
import { TOUR_END } from './periods'

/**
 * Number of people with orders, bookings or sign-ups for what the user offers and what isn't over. They lose something
 * if the user deletes it. `contentId`: only for this entry; 0 for all.
 */
export const countBookedPeople = ({ db, now }: Context, me: number, contentId = 0): number =>
  db.value(
    `SELECT ifnull(sum(o.qty), 0) FROM orders o JOIN content c ON c.id = o.content_id
     WHERE o.seller_id = :me AND o.buyer_id <> :me AND (:contentId = 0 OR o.content_id = :contentId)
       AND o.status IN('unpaid', 'open', 'refunding') AND c.deleted_at IS NULL
       AND iif(o.kind = 'product', ${TOUR_END}, ifnull(c.end_at, 9e15)) > :now`,
    { me, contentId, now: now() },
  )!
