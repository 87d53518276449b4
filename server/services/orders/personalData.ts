// Privacy: sellers and organisers keep the data of travellers and guests as long as they need it, and no longer.
import { setImmediate } from 'node:timers/promises'
import { KEPT_NUMBERS_DAYS, maskCardNo } from '#shared/cardNumbers'
import { DAY_MS } from '#shared/durations'
import type { Context } from '../../context'
import { KNOWN_EVENTS } from './knownEvents'
import { ORDER_END } from './periods'

/** Numbers of orders in one transaction, which other requests have to wait for. */
const BATCH_SIZE = 50

const KEPT_MS = KEPT_NUMBERS_DAYS * DAY_MS

interface StoredOrder {
  id: number
  people: string
  contact: string
}

/** Fields that show who came and what was booked. Others, such as phone numbers, are deleted. */
const KEPT_FIELDS = ['name', 'lxrName', 'yudingName', 'comName', 'zhanType', 'zhanMianJi']

/** SQL expression: how long the seller has to reach the buyer: until the end, and for a while after a refund, to pay it. */
const CONTACT_UNTIL = `CASE WHEN o.status IN('unpaid', 'open') THEN ${ORDER_END} WHEN o.status = 'refunding' THEN 9e15
  WHEN o.status = 'refunded' AND o.total > 0 THEN o.changed_at + ${KEPT_MS} ELSE 0 END`

/** Redacts orders of buyers who have deleted their account. Returns whether there may be more. */
export function redactBuyers({ db, now }: Pick<Context, 'db' | 'now'>): boolean {
  const orders = db.all<StoredOrder>(
    `SELECT o.id, o.people, o.contact FROM orders o JOIN ${KNOWN_EVENTS} c ON c.id = o.content_id
     WHERE o.buyer_gone = 1 AND ${CONTACT_UNTIL} <= ? LIMIT ${BATCH_SIZE}`,
    now(),
  )
  const redacted = (person: object): object =>
    Object.fromEntries(
      Object.entries(person).map(([name, value]) => [name, KEPT_FIELDS.includes(name) ? value : '']),
    )
  db.transaction(() => {
    for (const { id, people, contact } of orders)
      db.run(
        'UPDATE orders SET buyer_gone = 0, people = ?, contact = ? WHERE id = ?',
        JSON.stringify((JSON.parse(people) as object[]).map(redacted)),
        JSON.stringify(redacted(JSON.parse(contact) as object)),
        id,
      )
  })
  return orders.length === BATCH_SIZE
}

/** Fields with numbers of identity documents, of travellers, visitors, participants and contacts. */
const NUMBER_FIELDS = ['cardNo', 'certNo']

/** SQL expression: since when nobody needs these numbers. A ticket that rests may be valid again. */
const NUMBERS_UNTIL = `iif(o.status = 'refunded' OR o.status = 'cancelled' AND o.kind = 'product',
  ifnull(o.changed_at, o.created_at), ${ORDER_END}) + ${KEPT_MS}`

/** Masks the numbers of identity documents in the database, some time after the journey or the event. */
export async function maskDocumentNumbers({ db, now }: Pick<Context, 'db' | 'now'>): Promise<void> {
  const batchAfter = (id: number): (StoredOrder & { isOld: number })[] =>
    db.all(
      `SELECT o.id, o.people, o.contact, ${NUMBERS_UNTIL} < :now AS isOld
       FROM orders o JOIN ${KNOWN_EVENTS} c ON c.id = o.content_id
       WHERE o.masked = 0 AND o.id > :id ORDER BY o.id LIMIT ${4 * BATCH_SIZE}`,
      { id, now: now() },
    )
  const masked = (json: string): string =>
    JSON.stringify(JSON.parse(json), (name, value) =>
      NUMBER_FIELDS.includes(name) && typeof value === 'string' ? maskCardNo(value) : value,
    )
  for (let batch = batchAfter(0); batch.length; batch = batchAfter(batch.at(-1)!.id)) {
    db.transaction(() => {
      for (const { id, people, contact } of batch.filter(({ isOld }) => isOld))
        db.run(
          'UPDATE orders SET masked = 1, people = ?, contact = ? WHERE id = ?',
          masked(people),
          masked(contact),
          id,
        )
    })
    await setImmediate()
  }
}
