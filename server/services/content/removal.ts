import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { removeLeftovers } from '../leftovers'
import { callOffBookings } from '../orders/calledOffEvents'
import type { ContentRow } from './content'
import { type Kind, OFFERS } from './kinds'

/** Deletes a user's entry of one of these kinds. Idempotent, since the reply may get lost. */
export async function removeOwnEntry(
  context: Context,
  me: number,
  id: number,
  kinds: readonly Kind[],
): Promise<void> {
  const own = `SELECT 1 FROM content WHERE id = ? AND user_id = ? AND kind IN(${kinds})`
  if (!context.db.value(own, id, me)) fail(404, '内容不存在或已删除')
  await removeContent(context, me, [id])
}

/**
 * Deletes a user's entries with their comments and unused files. Guests of events, and buyers of tours and
 * visa services, are notified if these aren't over.
 */
export async function removeContent(context: Context, me: number, ids: number[]): Promise<void> {
  const { db, now } = context
  const own = 'user_id = :me AND id IN (SELECT value FROM json_each(:ids))'
  const values = { me, ids: JSON.stringify(ids) }
  db.transaction(() => {
    const offers = db.all<ContentRow>(
      `SELECT * FROM content WHERE ${own} AND kind IN(${OFFERS}) AND deleted_at IS NULL`,
      values,
    )
    db.run(`UPDATE content SET deleted_at = :now WHERE ${own} AND deleted_at IS NULL`, {
      ...values,
      now: now(),
    })
    for (const row of offers) callOffBookings(context, row)
  })
  await removeLeftovers(context, 'content', ids)
}
