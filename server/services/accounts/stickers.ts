/*
 * Keeps the stickers of users. A picture has to be found by `storedPictures` before it is added,
 * and goes through `mediaUrl` when listed. Listing and removing are limited to the user's own
 * stickers, while `stickerExists` accepts anyone's.
 */
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { storedPictures } from '../files/files'
import { fail } from '../../http/reply'

interface Sticker {
  id: number
  url: string
  label: string
}

export function listStickers({ db }: Context, userId: number): Sticker[] {
  return db
    .all<Sticker>(
      "SELECT id, url, ifnull(label, '') AS label FROM stickers WHERE user_id = ? ORDER BY id DESC LIMIT 500",
      userId,
    )
    .map((sticker) => ({ ...sticker, url: mediaUrl(sticker.url) }))
}

export function addSticker(context: Context, userId: number, picture: string, label: string): number {
  const [url = fail(400, '图片不存在')] = storedPictures(context, picture)
  return context.db.insert('stickers', { user_id: userId, url, label })
}

export const stickerExists = ({ db }: Context, id: number): boolean =>
  db.value('SELECT 1 FROM stickers WHERE id = ?', id) === 1

/** Idempotent: a repeated request finds the sticker already gone. */
export function removeSticker({ db }: Context, userId: number, id: number): void {
  // With the id of another user's sticker, the condition on `user_id` matches no row, so nothing
  // is deleted and no error is raised.
  db.run('DELETE FROM stickers WHERE id = ? AND user_id = ?', id, userId)
}
