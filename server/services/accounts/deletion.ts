import { setImmediate } from 'node:timers/promises'
import type { Context } from '../../context'
import { keysIn } from '../../http/media'
import { leaveGroup } from '../chats/groups'
import { addEvent } from '../content/marks'
import { sha256 } from '../secrets'
import { endSessions } from './sessions'
import { DELETED_NAME } from './users'
import { removeFile } from '../files/files'

/** So many records go at a time, between the requests of others: there may be a hundred thousand. */
const AT_ONCE = 50

const endedBy = (token: string): string => `account ended ${sha256(token)}`

/** Whether the session with this token has ended its account. Who hears nothing of that asks again. */
export const hasEndedAccount = ({ db }: Context, token: string): boolean =>
  db.value('SELECT 1 FROM answered WHERE user_id = 0 AND request = ?', endedBy(token)) === 1

/** Ends an account. Its public content stays under a neutral name, or goes with it. `token` is the session that asks. */
export async function deleteAccount(
  context: Context,
  userId: number,
  keepContent: boolean,
  token: string,
): Promise<void> {
  const { db, now } = context
  db.insert('answered', { user_id: 0, request: endedBy(token), at: now() })
  endSessions(context, userId)
  while (removeSomeMarks(context, userId)) await setImmediate()
  for (const table of ['notices', 'searches'])
    while (
      db.run(
        `DELETE FROM ${table} WHERE rowid IN (SELECT rowid FROM ${table} WHERE user_id = ? LIMIT ${AT_ONCE})`,
        userId,
      )
    )
      await setImmediate()
  const pictures = new Pictures()
  await inPortions(db.column('SELECT id FROM content WHERE user_id = ?', userId), (ids) =>
    removeContent(context, ids, keepContent, pictures),
  )
  await inPortions(db.column('SELECT id FROM comments WHERE user_id = ?', userId), (ids) =>
    removeComments(context, ids, keepContent, pictures),
  )

  addOtherPictures(context, userId, pictures)
  db.transaction(() => {
    endSessions(context, userId)
    const groups = db.all<{ id: number }>(
      `SELECT c.id FROM chats c JOIN members m ON m.chat_id = c.id
       WHERE c.kind = 'group' AND m.user_id = ? AND m.left_at IS NULL`,
      userId,
    )
    for (const { id } of groups) leaveGroup(context, userId, id)

    // What another login has published in the meantime.
    const late = keepContent
      ? []
      : db.column('SELECT id FROM content WHERE user_id = ? AND public = 1', userId)
    removeContent(context, JSON.stringify(late), keepContent, pictures)

    for (const table of ['answered', 'applications', 'edits', 'notices', 'stickers', 'searches'])
      db.run(`DELETE FROM ${table} WHERE user_id = ?`, userId)
    db.run('DELETE FROM cards WHERE from_id = :id OR to_id = :id', { id: userId })

    db.run(
      `UPDATE users SET nickname = ?, deleted_at = ?, phone = NULL, password = NULL, bound_email = NULL, email = NULL,
         username = NULL, avatar = NULL, cover = NULL, bio = NULL, gender = 0, birthday = NULL, province = NULL,
         city = NULL, profession = NULL, industry = NULL, company = NULL, trail_cover = NULL, lat = NULL, lng = NULL,
         located_at = NULL, seen_at = NULL, tags = '[]', hidden = '[]', settings = '{}', card = '{}'
       WHERE id = ?`,
      DELETED_NAME,
      now(),
      userId,
    )
  })
  for (const key of pictures.gone()) await removeFile(context, userId, key)
}

/** Whether there were any. Those whom the user has followed lose a fan. */
function removeSomeMarks(context: Context, userId: number): boolean {
  const { db } = context
  return db.transaction(() => {
    const marks = db.all<{ kind: string; user_id: number; target_id: number }>(
      `DELETE FROM marks WHERE id IN (SELECT id FROM marks WHERE user_id = :userId
         UNION ALL SELECT id FROM marks WHERE kind IN('follow', 'block') AND target_id = :userId LIMIT ${AT_ONCE})
       RETURNING kind, user_id, target_id`,
      { userId },
    )
    for (const { kind, user_id, target_id } of marks)
      if (kind === 'follow') addEvent(context, { kind: 'unfollow', user_id, owner_id: target_id })
    return marks.length > 0
  })
}

/** Which of a user's pictures go: those that nothing shows any longer. */
class Pictures {
  private readonly going = new Set<string>()
  private readonly staying = new Set<string>()

  add(text: string | null, stays: boolean): void {
    for (const key of keysIn(text ?? '')) (stays ? this.staying : this.going).add(key)
  }

  gone(): string[] {
    return [...this.going].filter((key) => !this.staying.has(key))
  }
}

async function inPortions(ids: number[], remove: (ids: string) => void): Promise<void> {
  for (let i = 0; i < ids.length; i += AT_ONCE) {
    remove(JSON.stringify(ids.slice(i, i + AT_ONCE)))
    await setImmediate()
  }
}

function removeContent({ db, now }: Context, ids: string, keepPublic: boolean, pictures: Pictures): void {
  const rows = db.all<{ text: string; public: number }>(
    `SELECT imgs || ' ' || body || ' ' || data AS text, public FROM content
     WHERE id IN (SELECT value FROM json_each(?))`,
    ids,
  )
  for (const row of rows) pictures.add(row.text, keepPublic && row.public === 1)
  db.run(
    `UPDATE content SET deleted_at = :now WHERE id IN (SELECT value FROM json_each(:ids)) AND deleted_at IS NULL
     ${keepPublic ? 'AND public = 0' : ''}`,
    { ids, now: now() },
  )
}

/** Those of others that answer them go too. */
function removeComments({ db, now }: Context, ids: string, keep: boolean, pictures: Pictures): void {
  const rows = db.all<{ imgs: string | null; deleted_at: number | null }>(
    'SELECT imgs, deleted_at FROM comments WHERE id IN (SELECT value FROM json_each(?))',
    ids,
  )
  for (const row of rows) pictures.add(row.imgs, keep && !row.deleted_at)
  if (keep) return
  db.run(
    `UPDATE comments SET deleted_at = :now WHERE deleted_at IS NULL AND id IN (
       SELECT value FROM json_each(:ids)
       UNION SELECT a.id FROM json_each(:ids) i CROSS JOIN comments c ON c.id = i.value CROSS JOIN comments a
         ON a.content_id = c.content_id AND a.kind = 'comment' AND a.parent_id = c.id)`,
    { ids, now: now() },
  )
}

/** Documents and what the profile showed go. What was said to others stays with them. */
function addOtherPictures({ db }: Context, userId: number, pictures: Pictures): void {
  const add = (stays: boolean, sql: string): void =>
    db.column<string | null>(sql, userId).forEach((text) => pictures.add(text, stays))
  add(false, 'SELECT key FROM files WHERE user_id = ? AND private = 1')
  add(false, "SELECT concat_ws(' ', avatar, cover, trail_cover) FROM users WHERE id = ?")
  add(false, 'SELECT url FROM stickers WHERE user_id = ?')
  add(false, 'SELECT row FROM edits WHERE user_id = ?')
  // A sticker may stand in a message, as in a comment.
  add(
    true,
    `SELECT x.media FROM members m CROSS JOIN messages x ON x.chat_id = m.chat_id AND x.user_id = m.user_id
     WHERE m.user_id = ? AND x.media IS NOT NULL AND x.recalled_at IS NULL`,
  )
}
