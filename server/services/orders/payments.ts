import { fail } from '../../http/reply'
import type { ContentRow } from '../content/content'
import { seatsLeft } from '../products/skus'
import { freeSeats } from '../products/waitingList'
import { hasLeft } from './periods'
import { callOffReason, type CallOffReason } from './refundRights'
import { type OrderRow, type TransitionContext, applyTransition } from './transitions'

const REFUSALS: Record<CallOffReason, string> = {
  cancelled: 'its tour or service was cancelled',
  sellerGone: 'its merchant has closed the account',
  suspended: 'its merchant is suspended',
}

/**
 * Marks an order as paid, for the operator. A payment that arrives late revives an expired order if there are places.
 * Otherwise, the operator can only record its refund.
 */
export function payOrder(context: TransitionContext, id: number): void {
  const { db } = context
  db.transaction(() => {
    const reason = callOffReason(context, id)
    if (reason) fail(409, `order ${id} can't be paid: ${REFUSALS[reason]}`)
    const order = db.get<OrderRow>('SELECT * FROM orders WHERE id = ?', id)
    if (!order?.expired) return applyTransition(context, id, 'pay')

    takePlacesAgain(context, order)
    applyTransition(context, id, 'payLate')
  })
}

function takePlacesAgain(context: TransitionContext, order: OrderRow): void {
  const { db, now } = context
  const { id, content_id, sku_id, qty, leaves_at } = order
  const product = db.get<ContentRow>('SELECT * FROM content WHERE id = ?', content_id)!
  if (leaves_at !== product.start_at) fail(409, `order ${id} has expired, and its tour has other dates now`)
  if (hasLeft(leaves_at, now())) fail(409, `order ${id} has expired, and its tour has left`)

  const hasPlaces = seatsLeft(context, product) >= qty
  const took = 'UPDATE skus SET stock = stock - :qty WHERE id = :sku_id AND stock >= :qty'
  if (!hasPlaces || !db.run(took, { qty, sku_id }))
    fail(409, `order ${id} has expired, and its places are taken`)
  // Its regular seats may have gone to the waiting list. Either side may have hidden the cancelled order.
  db.run(
    `UPDATE orders SET expired = 0, revived_at = :now, waiting = :waiting, buyer_hid = 0, seller_hid = 0
     WHERE id = :id`,
    { id, now: now(), waiting: Math.max(0, qty - freeSeats(context, product)) },
  )
}
