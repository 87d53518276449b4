import type { Context } from '../../context'
import { KIND } from '../content/kinds'
import { KNOWN_EVENTS } from './knownEvents'
import { ORDER_END } from './periods'

/** SQL condition: deleting a visa service only ends its sale, and the paid orders go on. */
const LOST_IF_DELETED = `(c.kind <> ${KIND.visa} OR o.status = 'unpaid')`

/**
 * Number of people with orders, bookings or sign-ups for what the user offers and what isn't over. They lose something
 * if the user deletes it. `contentId`: only for this entry; 0 for all.
 */
export const countBookedPeople = ({ db, now }: Context, me: number, contentId = 0): number =>
  db.value(
    `SELECT ifnull(sum(o.qty), 0) FROM orders o JOIN ${KNOWN_EVENTS} c ON c.id = o.content_id
     WHERE o.seller_id = :me AND o.buyer_id <> :me AND (:contentId = 0 OR o.content_id = :contentId AND ${LOST_IF_DELETED})
       AND o.status IN('unpaid', 'open', 'refunding') AND c.deleted_at IS NULL
       AND ${ORDER_END} > :now`,
    { me, contentId, now: now() },
  )!
