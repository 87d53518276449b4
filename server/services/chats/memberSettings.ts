import type { Context } from '../../context'
import { ownChat } from './chats'
import { markRead } from './history'
import { MESSAGE_VISIBLE } from './visibility'

/** A member's own settings for a chat. Undefined ones stay as they are. */
export interface MemberSettings {
  isMute?: boolean
  isTop?: boolean
  isBlock?: boolean
}

export function memberSettings(context: Context, userId: number, chatId: number) {
  ownChat(context, userId, chatId)
  return context.db.get<Record<keyof MemberSettings, number>>(
    `SELECT mute AS isMute, top_at IS NOT NULL AS isTop, block AS isBlock FROM members
     WHERE chat_id = ? AND user_id = ?`,
    chatId,
    userId,
  )!
}

export function changeMemberSettings(
  context: Context,
  userId: number,
  chatId: number,
  { isMute, isTop, isBlock }: MemberSettings,
): void {
  ownChat(context, userId, chatId)
  const set = (column: string, value: number | null) =>
    context.db.run(
      `UPDATE members SET ${column} = ? WHERE chat_id = ? AND user_id = ?`,
      value,
      chatId,
      userId,
    )
  if (isTop !== undefined) set('top_at', isTop ? context.now() : null)
  if (isBlock !== undefined) set('block', Number(isBlock))
  if (isMute !== undefined) set('mute', Number(isMute))
  context.pushFrame(userId, { type: 'unread' }) // updates badges and the order of lists
}

/**
 * Hides a chat until its next message, and marks it as read. `seen` is the last message that the user's list has shown:
 * if there is a newer one, the chat stays.
 */
export function hideSession(
  context: Context,
  userId: number,
  chatId: number,
  seen = Number.MAX_SAFE_INTEGER,
): void {
  ownChat(context, userId, chatId)
  const newer = context.db.value(
    `SELECT 1 FROM members m JOIN messages x ON x.chat_id = m.chat_id
     WHERE m.chat_id = :chatId AND m.user_id = :userId AND x.id > :seen AND x.user_id <> m.user_id
       AND x.recalled_at IS NULL AND ${MESSAGE_VISIBLE} LIMIT 1`,
    { chatId, userId, seen },
  )
  if (newer) return markRead(context, userId, chatId, seen)

  context.db.run(
    `UPDATE members SET hidden = 1, unread = 0,
       read_id = coalesce((SELECT max(id) FROM messages WHERE chat_id = members.chat_id), 0)
     WHERE chat_id = ? AND user_id = ?`,
    chatId,
    userId,
  )
  context.pushFrame(userId, { type: 'unread' })
}

/** Hides all messages so far from the user only. */
export function clearHistory(context: Context, userId: number, chatId: number): void {
  ownChat(context, userId, chatId)
  const last = context.db.value('SELECT coalesce(max(id), 0) FROM messages WHERE chat_id = ?', chatId)!
  context.db.run(
    `UPDATE members SET unread = 0, clear_id = :last, read_id = :last
     WHERE chat_id = :chatId AND user_id = :userId`,
    { chatId, userId, last },
  )
  context.pushFrame(userId, { type: 'message', sessionId: chatId, gone: [0, last] })
  context.pushFrame(userId, { type: 'unread' })
}
