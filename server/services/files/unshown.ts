/*
 * Removes those of a user's files that no condition in SHOWN finds in use any longer. One query
 * picks the keys that belong to the user and meet none of the conditions, and each goes to
 * removeFile in turn. This runs in two passes, covers last, since a cover counts as shown as long
 * as its film has a record.
 */
import type { Context } from '../../context'
import { removeFile } from './files'

const COVER = '_cover.jpg'
/**
 * "ab.mp4" gives "ab_cover.jpg". A key without an extension stays as it is.
 */
const coverOf = (film: string): string => film.replace(/\.\w+$/, COVER)

/** Who has bought something still sees its pictures, also when it has been deleted. */
const SHOWN = `
  EXISTS(SELECT 1 FROM shown_files s JOIN content c ON c.id = s.id WHERE s.key = f.key AND s.place = 'content'
    AND (c.deleted_at IS NULL OR EXISTS(SELECT 1 FROM orders WHERE content_id = c.id))
    AND instr(c.imgs || ' ' || c.body || ' ' || c.data, f.key))
  OR EXISTS(SELECT 1 FROM shown_files s JOIN edits e ON e.content_id = s.id WHERE s.key = f.key AND s.place = 'edit'
    AND instr(e.row, f.key))
  OR EXISTS(SELECT 1 FROM shown_files s JOIN comments r ON r.id = s.id WHERE s.key = f.key AND s.place = 'comment'
    AND r.deleted_at IS NULL)
  OR EXISTS(SELECT 1 FROM messages WHERE media = f.key AND recalled_at IS NULL)
  OR EXISTS(SELECT 1 FROM stickers WHERE url = f.key)
  OR EXISTS(SELECT 1 FROM chats WHERE avatar = f.key)
  OR EXISTS(SELECT 1 FROM users u WHERE u.id = f.user_id AND f.key IN(u.avatar, u.cover, u.trail_cover))
  OR EXISTS(SELECT 1 FROM applications WHERE user_id = f.user_id AND instr(data, f.key))
  OR f.key GLOB '*${COVER}' AND EXISTS(SELECT 1 FROM files film WHERE film.kind = 'video'
    AND film.key > substr(f.key, 1, 32) || '.' AND film.key < substr(f.key, 1, 32) || '/')`

/** Gives back the room of those of a user's files that nothing shows any longer. The cover of a film goes with it. */
export async function removeUnshown(context: Context, userId: number, keys: string[]): Promise<void> {
  const isCover = (key: string): boolean => key.endsWith(COVER)
  // The second pass must query after the first has removed the films. Derived names without a
  // record drop out there.
  for (const asked of [
    keys.filter((key) => !isCover(key)),
    [...keys.filter(isCover), ...keys.map(coverOf)],
  ]) {
    // One JSON array serves a list of any length. Keys of other users yield no row.
    const unshown = context.db.column<string>(
      `SELECT f.key FROM files f WHERE f.key IN (SELECT value FROM json_each(?)) AND f.user_id = ? AND NOT (${SHOWN})`,
      JSON.stringify(asked),
      userId,
    )
    for (const key of unshown) await removeFile(context, userId, key)
  }
}
