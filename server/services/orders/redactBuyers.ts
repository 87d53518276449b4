import type { Context } from '../../context'
import { dayStart } from '../../time'

/** So many at a time, that nobody waits for it. */
const BATCH_SIZE = 50

/** What tells who came and what was booked. The rest, such as numbers of documents and phones, is for the journey. */
const KEPT_FIELDS = ['name', 'lxrName', 'yudingName', 'comName', 'zhanType', 'zhanMianJi']

const withoutDetails = (person: object): object =>
  Object.fromEntries(
    Object.entries(person).map(([name, value]) => [name, KEPT_FIELDS.includes(name) ? value : '']),
  )

/**
 * Removes what buyers without an account have told of themselves and their company. As long as the journey or the visit
 * is ahead, its seller needs it. Tells whether there may be more.
 */
export function redactBuyers({ db, now }: Pick<Context, 'db' | 'now'>): boolean {
  const orders = db.all<{ id: number; people: string; contact: string }>(
    `SELECT o.id, o.people, o.contact FROM orders o JOIN content c ON c.id = o.content_id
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
