import type { Context } from '../../context'
import { dayStart } from '../../time'
import { KNOWN_EVENTS } from './knownEvents'

/** Maximum number of orders in one transaction, which other requests have to wait for. */
const BATCH_SIZE = 50

/** Fields that show who came and what was booked. Others, such as phone numbers, are deleted. */
const KEPT_FIELDS = ['name', 'lxrName', 'yudingName', 'comName', 'zhanType', 'zhanMianJi']

const withoutDetails = (person: object): object =>
  Object.fromEntries(
    Object.entries(person).map(([name, value]) => [name, KEPT_FIELDS.includes(name) ? value : '']),
  )

/**
 * Privacy: redacts the orders of buyers who have deleted their account, once the seller no longer needs the
 * data for the tour or event. Returns whether there may be more.
 */
export function redactBuyers({ db, now }: Pick<Context, 'db' | 'now'>): boolean {
  const orders = db.all<{ id: number; people: string; contact: string }>(
    `SELECT o.id, o.people, o.contact FROM orders o JOIN ${KNOWN_EVENTS} c ON c.id = o.content_id
     WHERE o.buyer_gone = 1 AND (o.status NOT IN('unpaid', 'open', 'refunding')
       OR CASE o.kind WHEN 'product' THEN o.returns_at ELSE c.end_at END < :today
       OR o.kind <> 'product' AND c.deleted_at IS NOT NULL) LIMIT ${BATCH_SIZE}`,
    { today: dayStart(now()) },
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
