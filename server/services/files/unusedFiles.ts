import { MESSAGE } from '#shared/messages'
import type { Context } from '../../context'
import { removeFile } from './files'
import { kindOfFile } from './fileTypes'

const COVER_SUFFIX = '_cover.jpg'
const coverOf = (video: string): string => video.replace(/\.\w+$/, COVER_SUFFIX)

const IN_USE = `
  EXISTS(SELECT 1 FROM shown_files s JOIN content c ON c.id = s.id WHERE s.key = f.key AND s.place = 'content'
    AND instr(c.imgs || ' ' || c.body || ' ' || c.data, f.key))
  OR EXISTS(SELECT 1 FROM shown_files s JOIN edits e ON e.content_id = s.id WHERE s.key = f.key AND s.place = 'edit'
    AND instr(e.row, f.key))
  OR EXISTS(SELECT 1 FROM shown_files s JOIN comments r ON r.id = s.id WHERE s.key = f.key AND s.place = 'comment'
    AND instr(r.imgs, f.key))
  OR EXISTS(SELECT 1 FROM messages WHERE media = f.key)
  OR f.may_be_sticker AND EXISTS(SELECT 1 FROM shown_files s JOIN messages x ON x.id = s.id
    WHERE s.key = f.key AND s.place = 'message' AND x.type = ${MESSAGE.image} AND x.user_id = f.user_id)
    AND EXISTS(SELECT 1 FROM users WHERE id = f.user_id AND deleted_at IS NULL)
  OR EXISTS(SELECT 1 FROM stickers WHERE url = f.key)
  OR EXISTS(SELECT 1 FROM chats WHERE avatar = f.key)
  OR EXISTS(SELECT 1 FROM topics WHERE cover = f.key)
  OR EXISTS(SELECT 1 FROM users WHERE avatar = f.key)
  OR EXISTS(SELECT 1 FROM users WHERE cover = f.key)
  OR EXISTS(SELECT 1 FROM users WHERE trail_cover = f.key)
  OR EXISTS(SELECT 1 FROM applications WHERE user_id = f.user_id AND instr(data, f.key))
  OR f.key GLOB '*${COVER_SUFFIX}' AND EXISTS(SELECT 1 FROM files video WHERE video.kind = 'video'
    AND video.key > substr(f.key, 1, 32) || '.' AND video.key < substr(f.key, 1, 32) || '/')`

/**
 * Deletes those of the user's files `keys` that nothing shows any more, and the covers of deleted videos.
 * Each file is checked right before its deletion, since another user may have shared it in the meantime.
 */
export async function removeUnusedFiles(context: Context, userId: number, keys: string[]): Promise<void> {
  const isCover = (key: string): boolean => key.endsWith(COVER_SUFFIX)
  for (const batch of [
    keys.filter((key) => !isCover(key)),
    [...keys.filter(isCover), ...keys.filter((key) => kindOfFile(key) === 'video').map(coverOf)],
  ]) {
    for (const key of batch) if (isUnused(context, userId, key)) await removeFile(context, userId, key)
  }
}

/** Also true for a file without a record: the server was stopped while deleting it. */
const isUnused = ({ db }: Context, userId: number, key: string): boolean =>
  !db.value(`SELECT 1 FROM files f WHERE f.key = ? AND (f.user_id <> ? OR ${IN_USE})`, key, userId)
