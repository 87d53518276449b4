import { DAY_MS, HOUR_MS } from '#shared/durations'
import { fail } from '../../http/reply'
import { settings } from '../../settings'
import { CALLED_OFF, callOffReason } from './refundRights'
import { type OrderRow, type TransitionContext, type TransitionName, applyTransition } from './transitions'

/** Maximum number of orders to cancel per run, and to mark as done. Other requests wait for the run. */
const BATCH_SIZE = 50

/** Demo orders don't change by themselves: the next server start shifts their dates. */
const NOT_DEMO = "id NOT IN (SELECT id FROM demo WHERE name = 'orders')"

const PAY_WITHIN_MS = settings.payWithinHours * HOUR_MS

/** The time at which an unpaid order is cancelled. That of a demo order may be over. */
export const paymentDeadline = ({ created_at }: Pick<OrderRow, 'created_at'>): number =>
  created_at + PAY_WITHIN_MS

/**
 * Cancels orders that were not paid in time, and marks orders as done when they end: when the tour's last day is over, or
 * half a year after a visa service was paid. If the tour or service was called off, they stay open until they are refunded.
 */
export function processDueOrders(context: TransitionContext): void {
  const { db, now } = context
  const unpaid = `SELECT id FROM orders WHERE status = 'unpaid' AND kind = 'product' AND created_at <= ?
    AND ${NOT_DEMO} LIMIT ${BATCH_SIZE}`
  for (const id of db.column(unpaid, now() - PAY_WITHIN_MS)) applyTransition(context, id, 'expire')

  const ended = `SELECT o.* FROM orders o JOIN content c ON c.id = o.content_id
    WHERE o.kind = 'product' AND o.status = 'open' AND o.returns_at <= ? AND ${CALLED_OFF} IS NULL
      AND o.${NOT_DEMO} LIMIT ${BATCH_SIZE}`
  for (const order of db.all<OrderRow>(ended, now() - DAY_MS))
    applyTransition(context, order.id, finishingStep(order))
}

function finishingStep({ leaves_at, waiting, refused_at }: OrderRow): TransitionName {
  if (refused_at !== null) return 'finish' // the buyer has been told already
  if (leaves_at === null) return 'finishVisa'
  return waiting ? 'finishWaitlisted' : 'finish'
}

/**
 * Marks an order as done, for the operator. A tour must be over: the buyer of a completed order can't ask for
 * a refund.
 */
export function finishOrder(context: TransitionContext, id: number): void {
  const { db, now } = context
  const isAhead = 'SELECT 1 FROM orders WHERE id = ? AND leaves_at IS NOT NULL AND returns_at > ?'
  if (db.value(isAhead, id, now() - DAY_MS)) fail(409, `the tour of order ${id} is not over yet`)
  if (callOffReason(context, id)) fail(409, `the tour or service of order ${id} was called off: refund it`)
  applyTransition(context, id, 'finish')
}
