import type { Context } from '../../context'

/** Takes a member out of a group; an owner passes it on to the oldest administrator, else to the oldest member. */
export function leaveGroup({ db, now }: Context, chatId: number, userId: number): void {
  db.transaction(() => {
    db.run(
      'UPDATE members SET left_at = ?, role = 2 WHERE chat_id = ? AND user_id = ? AND left_at IS NULL',
      now(),
      chatId,
      userId,
    )
    if (db.value('SELECT owner_id FROM chats WHERE id = ?', chatId) !== userId) return

    const heir = db.value(
      'SELECT user_id FROM members WHERE chat_id = ? AND left_at IS NULL ORDER BY role, joined_at, user_id',
      chatId,
    )
    if (heir) {
      db.run('UPDATE chats SET owner_id = ? WHERE id = ?', heir, chatId)
      db.run('UPDATE members SET role = 0 WHERE chat_id = ? AND user_id = ?', chatId, heir)
    } else {
      db.run('UPDATE chats SET closed_at = ? WHERE id = ?', now(), chatId)
    }
  })
}
