import { type ChatMessageType, MESSAGE } from '#shared/messages'
import type { Context } from '../../context'
import { mediaKey } from '../../http/media'
import { fail } from '../../http/reply'
import { hasRight } from '../content/marks'
import { isMember, memberIds, ownChat, requireMessagingAllowed } from './chats'
import { ownSettings } from '../accounts/ownSettings'
import { findFile } from '../files/files'
import { isBlockedByOwner } from './groupRights'
import { deletedCard, sharedContent, storedCard } from './shareCards'
import { RESTING_CHAT, MESSAGE_VISIBLE } from './visibility'

export interface NewMessage {
  type: number
  content: string
  /** URL or key of the attached file. */
  media?: string
  quoteId?: number
  /** Idempotency key, chosen by the app. */
  clientId?: string
}

export interface MessageRow {
  id: number
  chat_id: number
  user_id: number
  type: ChatMessageType
  content: string
  media: string | null
  ref_id: number | null
  quote_id: number | null
  client_id: string | null
  created_at: number
  recalled_at: number | null
}

/** Higher than the limit of the app's text field, since emoji from the panel can exceed that one. */
const MAX_CONTENT_CHARS = 3000

const TYPES_WITH_FILE: number[] = [MESSAGE.image, MESSAGE.voice, MESSAGE.file, MESSAGE.video]

/** Unread messages in all chats that aren't muted; none if the user has turned off all reminders. */
export function countUnread(context: Context, userId: number): number {
  if (!ownSettings(context, userId).notifyEnabled) return 0

  return context.db.value(
    `SELECT coalesce(sum(m.unread), 0) FROM members m JOIN chats c ON c.id = m.chat_id
     WHERE m.user_id = :me AND m.left_at IS NULL AND m.unread > 0 AND m.mute = 0 AND c.closed_at IS NULL
       AND NOT ${RESTING_CHAT}`,
    { me: userId },
  )!
}

/** Idempotent by `clientId`: a repeated request stores no second message. */
export function sendMessage(
  context: Context,
  userId: number,
  chatId: number,
  message: NewMessage,
): MessageRow {
  const { db, now, pushFrame } = context
  const chat = ownChat(context, userId, chatId)
  const clientId = message.clientId || null
  const existing = db.get<MessageRow>(
    'SELECT * FROM messages WHERE chat_id = ? AND user_id = ? AND client_id = ?',
    chatId,
    userId,
    clientId,
  )
  if (existing) return existing

  const others = memberIds(context, chatId).filter((member) => member !== userId)
  if (chat.kind === 'user') others.forEach((other) => requireMessagingAllowed(context, userId, other))
  else if (isBlockedByOwner(context, userId, chat)) fail(460, '群主已拒收你的消息')
  const checked = checkMessage(context, userId, message)
  const { sent, blockers } = db.transaction(() => {
    const id = db.insert('messages', {
      ...checked,
      chat_id: chatId,
      user_id: userId,
      quote_id: visibleQuoteId(context, userId, chatId, message.quoteId),
      client_id: clientId,
      created_at: now(),
    })
    const blockers = hideFromBlockers(context, id)
    db.run(
      `UPDATE members SET hidden = 0, unread = unread + 1
       WHERE chat_id = ? AND user_id <> ? AND left_at IS NULL
         AND user_id NOT IN (SELECT value FROM json_each(?))`,
      chatId,
      userId,
      JSON.stringify(blockers),
    )
    // Sending doesn't mark the chat as read: users can also send from pages that don't show it.
    db.run('UPDATE members SET hidden = 0 WHERE chat_id = ? AND user_id = ?', chatId, userId)
    return { sent: db.get<MessageRow>('SELECT * FROM messages WHERE id = ?', id)!, blockers }
  })

  pushFrame(userId, { type: 'message', sessionId: chatId })
  for (const other of others.filter((member) => !blockers.includes(member))) {
    pushFrame(other, { type: 'message', sessionId: chatId })
    pushFrame(other, { type: 'unread' })
  }
  return sent
}

/** Validates a message and returns the columns to store. */
function checkMessage(context: Context, userId: number, { type, content, media = '' }: NewMessage) {
  if (!(Object.values(MESSAGE) as number[]).includes(type) || type === MESSAGE.system)
    fail(400, '不支持的消息类型')
  if (content.length > MAX_CONTENT_CHARS) fail(400, '消息内容过长')
  if (type === MESSAGE.text && !content.trim()) fail(400, '消息内容不能为空')

  const key = mediaKey(media)
  const file = findFile(context, key)
  if (TYPES_WITH_FILE.includes(type) && (!file || file.private)) fail(400, '文件不存在，请重新发送')
  if (type === MESSAGE.file && file?.kind !== 'file') fail(400, '不支持该文件格式')
  const shared = type === MESSAGE.share && sharedContent(context, content)
  if (shared && shared.deleted_at) return { type, content: deletedCard(shared), media: null, ref_id: null }
  if (shared && !hasRight(context, userId, shared.user_id, shared.who_share)) fail(460, '该内容不允许转发')
  const picture = file?.private === 0 || key.startsWith('/static/') ? key : null
  return {
    type,
    ...storedCard(context, type, { content, media: picture }),
    ref_id: type === MESSAGE.invitation ? invitedGroup(context, userId, content) : null,
  }
}

/**
 * The group that an invitation ("name|groupId") allows its receiver to join. Only members can invite to a
 * private group. If others forward an invitation to a public one, the result is null: anybody can join it.
 */
function invitedGroup(context: Context, userId: number, content: string): number | null {
  const groupId = Number(content.split('|').at(-1)) || 0
  if (isMember(context, userId, groupId)) return ownChat(context, userId, groupId).id

  const isOpen = context.db.value(
    "SELECT open FROM chats WHERE id = ? AND kind = 'group' AND closed_at IS NULL",
    groupId,
  )
  return isOpen ? null : fail(460, '只有群成员可以邀请别人入群')
}

/** A quote must not reveal messages that the sender can't see, such as those from before they joined. */
const visibleQuoteId = ({ db }: Context, userId: number, chatId: number, quoteId = 0): number | null =>
  db.value(
    `SELECT x.id FROM messages x JOIN members m ON m.chat_id = x.chat_id AND m.user_id = ?
     WHERE x.id = ? AND x.chat_id = ? AND ${MESSAGE_VISIBLE}`,
    userId,
    quoteId,
    chatId,
  ) ?? null

/** Hides a message from members who have blocked the chat or its sender, even if they unblock them later. */
function hideFromBlockers({ db, now }: Context, messageId: number): number[] {
  return db
    .all<{ user_id: number }>(
      `INSERT INTO marks(user_id, kind, target_id, at)
       SELECT m.user_id, 'hide', x.id, ? FROM messages x JOIN members m ON m.chat_id = x.chat_id
       WHERE x.id = ? AND m.user_id <> x.user_id AND (m.block = 1 OR
         m.user_id IN (SELECT user_id FROM marks WHERE kind = 'block' AND target_id = x.user_id)) RETURNING user_id`,
      now(),
      messageId,
    )
    .map((member) => member.user_id)
}
