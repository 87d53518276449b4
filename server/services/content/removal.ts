import { setImmediate } from 'node:timers/promises'
import type { Context } from '../../context'
import { keysIn } from '../../http/media'
import { removeUnshown } from '../files/unshown'
import { tellCancelled } from '../orders/guests'
import type { ContentRow } from './content'
import { KIND } from './kinds'

/** So many texts are read at a time, between the requests of others. */
const AT_ONCE = 50

/** Deletes own content: its guests hear of it, and the files that it alone has shown give back their room. */
export async function removeContent(context: Context, me: number, ids: number[]): Promise<void> {
  const { db, now } = context
  const own = 'user_id = :me AND id IN (SELECT value FROM json_each(:ids))'
  const values = { me, ids: JSON.stringify(ids) }
  db.transaction(() => {
    const booked = db.all<ContentRow>(
      `SELECT * FROM content
       WHERE ${own} AND kind IN(${KIND.activity}, ${KIND.exhibition}) AND sold > 0 AND deleted_at IS NULL`,
      values,
    )
    db.run(`UPDATE content SET deleted_at = :now WHERE ${own} AND deleted_at IS NULL`, {
      ...values,
      now: now(),
    })
    for (const row of booked) tellCancelled(context, row)
    // A form may still wait on the phone for the reply that got lost: sent again, it makes another.
    db.run(
      `DELETE FROM answered WHERE user_id = :me AND request LIKE '/open/%/save %'
       AND answer ->> '$.id' IN (SELECT value FROM json_each(:ids))`,
      values,
    )
  })

  for (let i = 0; i < ids.length; i += AT_ONCE) {
    const some = { me, ids: JSON.stringify(ids.slice(i, i + AT_ONCE)) }
    const texts = db.column<string>(
      `SELECT imgs || ' ' || body || ' ' || data FROM content WHERE ${own}`,
      some,
    )
    await removeUnshown(context, me, keysIn(texts.join(' ')))
    await setImmediate()
  }
}
