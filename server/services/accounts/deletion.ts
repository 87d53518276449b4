import { setImmediate } from 'node:timers/promises'
import type { Context } from '../../context'
import { keysIn } from '../../http/media'
import { leaveGroup } from '../chats/groups'
import { addEvent } from '../content/marks'
import { sha256 } from '../secrets'
import { endSessions } from './sessions'
import { DELETED_NAME } from './users'
import { removeFile } from '../files/files'

/** So many marks go at a time, between the requests of others: there may be a hundred thousand. */
const MARKS_AT_ONCE = 100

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

  const files = filesToRemove(context, userId, keepContent)
  db.transaction(() => {
    endSessions(context, userId)
    const groups = db.all<{ id: number }>(
      `SELECT c.id FROM chats c JOIN members m ON m.chat_id = c.id
       WHERE c.kind = 'group' AND m.user_id = ? AND m.left_at IS NULL`,
      userId,
    )
    for (const { id } of groups) leaveGroup(context, userId, id)

    const kept = keepContent ? 'AND public = 0' : ''
    db.run(
      `UPDATE content SET deleted_at = ? WHERE user_id = ? AND deleted_at IS NULL ${kept}`,
      now(),
      userId,
    )
    if (!keepContent)
      db.run(
        `UPDATE comments SET deleted_at = :now WHERE deleted_at IS NULL AND id IN (
           SELECT id FROM comments WHERE user_id = :userId
           UNION SELECT a.id FROM comments c CROSS JOIN comments a
             ON a.content_id = c.content_id AND a.kind = 'comment' AND a.parent_id = c.id WHERE c.user_id = :userId)`,
        { now: now(), userId },
      )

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
  for (const key of files) await removeFile(context, userId, key)
}

/** Whether there were any. Those whom the user has followed lose a fan. */
function removeSomeMarks(context: Context, userId: number): boolean {
  const { db } = context
  return db.transaction(() => {
    const marks = db.all<{ kind: string; user_id: number; target_id: number }>(
      `DELETE FROM marks WHERE id IN (SELECT id FROM marks WHERE user_id = :userId
         UNION ALL SELECT id FROM marks WHERE kind IN('follow', 'block') AND target_id = :userId LIMIT ${MARKS_AT_ONCE})
       RETURNING kind, user_id, target_id`,
      { userId },
    )
    for (const { kind, user_id, target_id } of marks)
      if (kind === 'follow') addEvent(context, { kind: 'unfollow', user_id, owner_id: target_id })
    return marks.length > 0
  })
}

/** Documents, what the profile showed, and the pictures of everything that goes. */
function filesToRemove({ db }: Context, userId: number, keepContent: boolean): string[] {
  const texts = (sql: string): string => db.column<string | null>(sql, userId).join(' ')
  const ownContent = "SELECT imgs || ' ' || body || ' ' || data FROM content WHERE user_id = ? AND public"
  const ownComments = 'SELECT imgs FROM comments WHERE user_id = ? AND deleted_at IS NULL'
  const going = [
    texts('SELECT key FROM files WHERE user_id = ? AND private = 1'),
    texts("SELECT concat_ws(' ', avatar, cover, trail_cover) FROM users WHERE id = ?"),
    texts('SELECT url FROM stickers WHERE user_id = ?'),
    texts(`${ownContent} = 0`),
    texts('SELECT row FROM edits WHERE user_id = ?'),
  ]
  const published = [texts(`${ownContent} = 1`), texts(ownComments)]
  // What was said to others stays with them. A sticker may stand in it, as in a comment.
  const sent = texts(
    `SELECT x.media FROM members m CROSS JOIN messages x ON x.chat_id = m.chat_id AND x.user_id = m.user_id
     WHERE m.user_id = ? AND x.media IS NOT NULL AND x.recalled_at IS NULL`,
  )
  const staying = new Set(keysIn([sent, ...(keepContent ? published : [])].join(' ')))
  return keysIn([...going, ...(keepContent ? [] : published)].join(' ')).filter((key) => !staying.has(key))
}
