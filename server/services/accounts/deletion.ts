import type { Context } from '../../context'
import { leaveGroup } from '../chats/groups'
import { endSessions } from './sessions'
import { DELETED_NAME, findUser } from './users'
import { removeFile } from '../files/files'

/** Ends an account. Its public content stays under a neutral name, or goes with it. */
export async function deleteAccount(context: Context, userId: number, keepContent: boolean): Promise<void> {
  const { db, now } = context
  const user = findUser(db, userId)!
  const documents = db.all<{ key: string }>('SELECT key FROM files WHERE user_id = ? AND private = 1', userId)
  const pictures = [user.avatar, user.cover].filter((key) => key !== null)

  db.transaction(() => {
    endSessions(context, userId)
    const groups = db.all<{ id: number }>(
      `SELECT c.id FROM chats c JOIN members m ON m.chat_id = c.id
       WHERE c.kind = 'group' AND m.user_id = ? AND m.left_at IS NULL`,
      userId,
    )
    for (const { id } of groups) leaveGroup(context, id, userId)

    const kept = keepContent ? 'AND public = 0' : ''
    db.run(
      `UPDATE content SET deleted_at = ? WHERE user_id = ? AND deleted_at IS NULL ${kept}`,
      now(),
      userId,
    )
    if (!keepContent)
      db.run(
        `UPDATE comments SET deleted_at = :now WHERE deleted_at IS NULL
           AND (user_id = :userId OR parent_id IN (SELECT id FROM comments WHERE user_id = :userId))`,
        { now: now(), userId },
      )

    db.run('DELETE FROM marks WHERE user_id = ?', userId)
    db.run("DELETE FROM marks WHERE kind IN('follow', 'block') AND target_id = ?", userId)
    for (const table of ['applications', 'notices', 'stickers', 'searches'])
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
  await Promise.all(
    [...documents.map((file) => file.key), ...pictures].map((key) => removeFile(context, userId, key)),
  )
}
