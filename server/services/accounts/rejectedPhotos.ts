import { DAY_MS } from '#shared/durations'
import { VERIFICATION } from '#shared/states'
import type { Context } from '../../context'
import { removeUnusedFiles } from '../files/unusedFiles'
import { type Application, PHOTO_FIELDS } from './applications'

/** For 30 days, a user who corrects a rejected application doesn't have to take the photos again. */
const KEPT_MS = 30 * DAY_MS
const PHOTO_PATHS = PHOTO_FIELDS.map((name) => `'$.${name}'`).join()

/** Background job, privacy: deletes the photos of documents from applications that were rejected or revoked long ago. */
export async function removeRejectedPhotos(context: Context): Promise<void> {
  const { db, now } = context
  const rejected = db.all<Application>(
    `SELECT * FROM applications WHERE status = ${VERIFICATION.rejected} AND decided_at < ? AND data ->> 'idcardFront' <> ''`,
    now() - KEPT_MS,
  )
  for (const { id, user_id, data } of rejected) {
    const facts = JSON.parse(data) as Record<string, string>
    const photos = PHOTO_FIELDS.flatMap((name) => facts[name] || [])
    db.run(`UPDATE applications SET data = json_remove(data, ${PHOTO_PATHS}) WHERE id = ?`, id)
    await removeUnusedFiles(context, user_id, photos)
  }
}
