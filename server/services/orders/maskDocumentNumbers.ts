import { setImmediate } from 'node:timers/promises'
import { KEPT_NUMBERS_DAYS, maskCardNo } from '#shared/cardNumbers'
import { DAY_MS } from '#shared/durations'
import type { Context } from '../../context'
import { KNOWN_EVENTS } from './knownEvents'
import { ORDER_END } from './periods'

/** Number of orders that are read per batch. Other requests are answered between the batches. */
const BATCH_SIZE = 200

/** SQL expression: since when nobody needs the numbers. A ticket that rests may be valid again. */
const END = `iif(o.status = 'refunded' OR o.status = 'cancelled' AND o.kind = 'product',
  ifnull(o.changed_at, o.created_at), ${ORDER_END})`

/** Fields of travellers, visitors, participants and contacts. */
const NUMBER_FIELDS = ['cardNo', 'certNo']

interface StoredOrder {
  id: number
  isOld: number
  people: string
  contact: string
}

/**
 * Privacy: masks the numbers of identity documents in the database, once merchants and organisers no longer need them
 * for the journey or the entrance.
 */
export async function maskDocumentNumbers({ db, now }: Pick<Context, 'db' | 'now'>): Promise<void> {
  const endedBefore = now() - KEPT_NUMBERS_DAYS * DAY_MS
  const batchAfter = (id: number): StoredOrder[] =>
    db.all<StoredOrder>(
      `SELECT o.id, o.people, o.contact, ${END} < :endedBefore AS isOld
       FROM orders o JOIN ${KNOWN_EVENTS} c ON c.id = o.content_id
       WHERE o.masked = 0 AND o.id > :id ORDER BY o.id LIMIT ${BATCH_SIZE}`,
      { id, endedBefore },
    )
  for (let batch = batchAfter(0); batch.length; batch = batchAfter(batch.at(-1)!.id)) {
    db.transaction(() => {
      for (const { id, people, contact } of batch.filter(({ isOld }) => isOld))
        db.run(
          'UPDATE orders SET masked = 1, people = ?, contact = ? WHERE id = ?',
          ...[people, contact].map(withMaskedNumbers),
          id,
        )
    })
    await setImmediate()
  }
}

const withMaskedNumbers = (json: string): string =>
  JSON.stringify(JSON.parse(json), (name, value) =>
    NUMBER_FIELDS.includes(name) && typeof value === 'string' ? maskCardNo(value) : value,
  )
