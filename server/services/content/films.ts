/*
 * Removes the stored films of deleted videos once nothing the query checks still uses them.
 */
import type { Context } from '../../context'
import { MESSAGE } from '../chats/messages'
import { removeFile } from '../files/files'
import { KIND } from './kinds'

/** Gives back the room that own videos took which have been deleted, unless their films are shown elsewhere. */
export async function removeFilms(context: Context, me: number, ids: number[]): Promise<void> {
  // The videos must already be marked as deleted, or they are skipped. A film stays while a video
  // that isn't deleted, a chat message or one of the user's own `edits` refers to it. `film <> ''`
  // also drops NULL, for videos without a film.
  const films = context.db.column<string>(
    `SELECT film FROM (SELECT DISTINCT data ->> 'videos' AS film FROM content
       WHERE id IN (SELECT value FROM json_each(:ids)) AND user_id = :me AND kind = ${KIND.video} AND deleted_at IS NOT NULL)
     WHERE film <> ''
       AND NOT EXISTS(SELECT 1 FROM content
         WHERE kind = ${KIND.video} AND deleted_at IS NULL AND data ->> 'videos' = film)
       AND NOT EXISTS(SELECT 1 FROM messages WHERE type = ${MESSAGE.video} AND media = film)
       AND NOT EXISTS(SELECT 1 FROM edits WHERE user_id = :me AND row ->> 'data' ->> 'videos' = film)`,
    { me, ids: JSON.stringify(ids) },
  )
  for (const film of films) await removeFile(context, me, film)
}
