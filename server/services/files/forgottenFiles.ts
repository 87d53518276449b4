import { setImmediate } from 'node:timers/promises'
import { DAY_MS } from '#shared/durations'
import { MESSAGE } from '#shared/messages'
import type { Context } from '../../context'
import { IN_USE, removeUnusedFiles } from './unusedFiles'

/**
 * How long the server keeps a file that nothing refers to. Forms on other phones may still contain one that was taken
 * out of a post, and drafts on phones, which never expire, one that was never used.
 */
const KEPT_MS = { replaced: 30 * DAY_MS, neverUsed: 365 * DAY_MS }

/** Files per batch. Other requests are answered between the batches. */
const BATCH_SIZE = 50

/**
 * SQL condition: the file was sent in a chat, and is used nowhere else. If it isn't in use any more, nobody can see the
 * message, and nobody ever will.
 */
const ONLY_IN_CHATS = `EXISTS(SELECT 1 FROM messages WHERE media = f.key AND user_id = f.user_id
    AND type IN(${MESSAGE.image}, ${MESSAGE.voice}, ${MESSAGE.file}, ${MESSAGE.video}))
  AND NOT EXISTS(SELECT 1 FROM shown_files WHERE key = f.key)`

interface FileUse {
  key: string
  user_id: number
  kind: string
  private: number
  may_be_sticker: number
  was_used: number
  unused_since: number | null
  isUsed: number
  isOnlyInChats: number
}

/** Daily job: deletes files that nothing has referred to for some time. */
export async function removeForgottenFiles(context: Context): Promise<void> {
  const { db, now } = context
  const next = `SELECT f.*, (${IN_USE}) AS isUsed, (${ONLY_IN_CHATS}) AS isOnlyInChats
    FROM files f WHERE f.key > ? ORDER BY f.key LIMIT ${BATCH_SIZE}`
  for (
    let files: FileUse[], last = '';
    (files = db.all<FileUse>(next, last)).length;
    last = files.at(-1)!.key
  ) {
    for (const file of files) {
      const { key, user_id, isUsed, was_used, unused_since } = file
      if (isUsed && (!was_used || unused_since))
        db.run('UPDATE files SET was_used = 1, unused_since = NULL WHERE key = ?', key)
      if (isUsed || mayBeNewSticker(file)) continue
      if (file.isOnlyInChats || isForgotten(context, file)) await removeUnusedFiles(context, user_id, [key])
      else if (!unused_since) db.run('UPDATE files SET unused_since = ? WHERE key = ?', now(), key)
    }
    await setImmediate()
  }
}

/** Stickers in chats are only stored on their user's phone, also before they are first sent. */
const mayBeNewSticker = (file: FileUse): boolean =>
  file.kind === 'image' && file.may_be_sticker === 1 && !file.private && !file.was_used

const isForgotten = ({ now }: Context, { was_used, unused_since }: FileUse): boolean =>
  unused_since !== null && unused_since <= now() - (was_used ? KEPT_MS.replaced : KEPT_MS.neverUsed)

/** Searches for a user's unseen files: one reads all their files, and they may upload many at once. */
const SEARCHES_PER_MINUTE = 5

/** Frees a user's storage at once: deletes what they have sent in chats and nobody can see any more. */
export async function removeUnseenFiles(context: Context, userId: number): Promise<void> {
  const { db, rateLimiter } = context
  if (!rateLimiter.allows('free storage', userId, SEARCHES_PER_MINUTE)) return
  const keys = db.column<string>('SELECT key FROM files WHERE user_id = ?', userId)
  const unseen = `SELECT f.key FROM json_each(?) k JOIN files f ON f.key = k.value WHERE ${ONLY_IN_CHATS} AND NOT (${IN_USE})`
  for (let i = 0; i < keys.length; i += BATCH_SIZE) {
    const batch = JSON.stringify(keys.slice(i, i + BATCH_SIZE))
    await removeUnusedFiles(context, userId, db.column<string>(unseen, batch))
    await setImmediate()
  }
}
