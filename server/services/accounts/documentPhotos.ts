import { DAY_MS } from '#shared/durations'
import { VERIFICATION } from '#shared/states'
import type { Context } from '../../context'
import { removeUnusedFiles } from '../files/unusedFiles'
import { PHOTO_FIELDS } from './applications'

/** For 30 days, a user can send an unfinished or rejected application without taking its photos again. */
const KEPT_MS = 30 * DAY_MS

const PHOTO_PATHS = PHOTO_FIELDS.map((name) => `'$.${name}'`).join()

/**
 * Background job, privacy: deletes photos of identity cards and licences after a while, if their application was
 * rejected or if none contains them, such as a photo that was replaced before sending.
 */
export async function removeOldDocuments(context: Context): Promise<void> {
  const { db, now } = context
  const before = now() - KEPT_MS
  db.run(
    `UPDATE applications SET data = json_remove(data, ${PHOTO_PATHS})
     WHERE status = ${VERIFICATION.rejected} AND decided_at < ? AND data ->> 'idcardFront' <> ''`,
    before,
  )
  const unused = db.all<{ key: string; user_id: number }>(
    `SELECT key, user_id FROM files WHERE private = 1 AND created_at < ?
       AND NOT EXISTS(SELECT 1 FROM applications WHERE user_id = files.user_id AND instr(data, key))`,
    before,
  )
  for (const { key, user_id } of unused) await removeUnusedFiles(context, user_id, [key])
}
