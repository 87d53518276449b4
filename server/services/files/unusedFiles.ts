import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { MESSAGE } from '#shared/messages'
import type { Context } from '../../context'
import { MESSAGE_VISIBLE } from '../chats/visibility'
import { kindOfFile } from './fileTypes'
import { renditionsFolder } from './renditionCache'

const COVER_SUFFIX = '_cover.jpg'
const coverOf = (video: string): string => video.replace(/\.\w+$/, COVER_SUFFIX)

const HAS_OWNER = 'EXISTS(SELECT 1 FROM users WHERE id = f.user_id AND deleted_at IS NULL)'

/** The file was sent in a chat, and a member can still see the message. */
const IN_CHAT = `EXISTS(SELECT 1 FROM messages x JOIN chats c ON c.id = x.chat_id AND c.closed_at IS NULL
  JOIN members m ON m.chat_id = x.chat_id AND m.left_at IS NULL
  JOIN users u ON u.id = m.user_id AND u.deleted_at IS NULL
  WHERE x.media = f.key AND ${MESSAGE_VISIBLE})`

/** Stickers in chats are only stored on their user's phone, so any picture that they have sent may be one. */
const MAY_BE_STICKER = `f.may_be_sticker AND ${HAS_OWNER} AND (
  EXISTS(SELECT 1 FROM messages WHERE media = f.key AND type = ${MESSAGE.image} AND user_id = f.user_id)
  OR EXISTS(SELECT 1 FROM shown_files s JOIN messages x ON x.id = s.id
    WHERE s.key = f.key AND s.place = 'message' AND x.type = ${MESSAGE.image} AND x.user_id = f.user_id))`

/** SQL condition: whether something still refers to the file "f". */
export const IN_USE = `
  EXISTS(SELECT 1 FROM shown_files s JOIN content c ON c.id = s.id WHERE s.key = f.key AND s.place = 'content'
    AND instr(c.imgs || ' ' || c.body || ' ' || c.data, f.key))
  OR EXISTS(SELECT 1 FROM shown_files s JOIN edits e ON e.content_id = s.id WHERE s.key = f.key AND s.place = 'edit'
    AND instr(e.row, f.key))
  OR EXISTS(SELECT 1 FROM shown_files s JOIN comments r ON r.id = s.id WHERE s.key = f.key AND s.place = 'comment'
    AND instr(r.imgs, f.key))
  OR ${IN_CHAT}
  OR ${MAY_BE_STICKER}
  OR EXISTS(SELECT 1 FROM stickers WHERE url = f.key)
  OR EXISTS(SELECT 1 FROM chats WHERE avatar = f.key)
  OR EXISTS(SELECT 1 FROM topics WHERE cover = f.key)
  OR EXISTS(SELECT 1 FROM dics WHERE icon = f.key)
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

/** Deletes a user's file with its resized copies. Files of other users stay. */
async function removeFile(context: Context, userId: number, key: string): Promise<void> {
  const { db, filesDir } = context
  db.run('DELETE FROM files WHERE key = ? AND user_id = ?', key, userId)
  if (db.value('SELECT 1 FROM files WHERE key = ?', key)) return
  await rm(join(filesDir, key), { force: true })
  await rm(renditionsFolder(context, key), { recursive: true, force: true })
}
