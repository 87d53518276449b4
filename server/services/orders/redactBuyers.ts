import { KEPT_NUMBERS_DAYS } from '#shared/cardNumbers'
import { DAY_MS } from '#shared/durations'
import type { Context } from '../../context'
import { KNOWN_EVENTS } from './knownEvents'
import { ORDER_END } from './periods'

/** Maximum number of orders in one transaction, which other requests have to wait for. */
const BATCH_SIZE = 50

/** Fields that show who came and what was booked. Others, such as phone numbers, are deleted. */
const KEPT_FIELDS = ['name', 'lxrName', 'yudingName', 'comName', 'zhanType', 'zhanMianJi']

/** SQL expression: how long the seller needs the buyer's data: until the end, and for a while after a refund, to pay it. */
const NEEDED_UNTIL = `CASE WHEN o.status IN('unpaid', 'open', 'refunding') THEN ${ORDER_END}
  WHEN o.status = 'refunded' AND o.total > 0 THEN o.changed_at + ${KEPT_NUMBERS_DAYS * DAY_MS} ELSE 0 END`

const withoutDetails = (person: object): object =>
  Object.fromEntries(
    Object.entries(person).map(([name, value]) => [name, KEPT_FIELDS.includes(name) ? value : '']),
  )

/**
 * Privacy: redacts the orders of buyers who have deleted their account, once the seller no longer needs the data. Returns
 * whether there may be more.
 */
export function redactBuyers({ db, now }: Pick<Context, 'db' | 'now'>): boolean {
  const orders = db.all<{ id: number; people: string; contact: string }>(
    `SELECT o.id, o.people, o.contact FROM orders o JOIN ${KNOWN_EVENTS} c ON c.id = o.content_id
     WHERE o.buyer_gone = 1 AND ${NEEDED_UNTIL} <= :now LIMIT ${BATCH_SIZE}`,
    { now: now() },
  )
  db.transaction(() => {
    for (const { id, people, contact } of orders)
      db.run(
        'UPDATE orders SET buyer_gone = 0, people = ?, contact = ? WHERE id = ?',
        JSON.stringify((JSON.parse(people) as object[]).map(withoutDetails)),
        JSON.stringify(withoutDetails(JSON.parse(contact) as object)),
        id,
      )
  })
  return orders.length === BATCH_SIZE
}
