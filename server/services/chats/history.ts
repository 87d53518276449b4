import { MESSAGE } from '#shared/messages'
import { messageSummary } from '#shared/messageSummary'
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { fail } from '../../http/reply'
import { timeText } from '../../time'
import { setMark } from '../content/marks'
import { findFile } from '../files/files'
import { removeLeftovers } from '../leftovers'
import { memberIds, ownChat } from './chats'
import { shownCard } from './shareCards'
import type { MessageRow } from './messages'
import { MESSAGE_VISIBLE } from './visibility'

const RECALL_WINDOW_MS = 90_000

/** Unread messages are only recounted up to this number, since badges show "99+" at most. */
const MAX_UNREAD = 1000

interface ListedMessage extends MessageRow {
  nickname: string
  avatar: string | null
  width: number | null
  height: number | null
  quoted_by: number | null
  quoted_name: string | null
  quoted_type: number | null
  quoted_content: string | null
  quoted_recalled_at: number | null
  quoted_is_blocked: number
}

export interface HistoryPage {
  /** Only messages before this id; 0 for the newest. */
  before: number
  /** Only messages after this id, beginning with the next one; 0 for no limit. */
  after?: number
  size: number
  /**
   * Read receipt: the last message that the app shows. Newer ones don't count as read yet, since this reply
   * may get lost. Without `seen`, all messages count as read.
   */
  seen?: number
}

/** Cursor pagination: messages before or after a known one, newest first. */
export function readMessages(
  context: Context,
  userId: number,
  chatId: number,
  { before, after = 0, size, seen }: HistoryPage,
) {
  const { db } = context
  ownChat(context, userId, chatId)
  markRead(context, userId, chatId, seen ?? Number.MAX_SAFE_INTEGER)
  const messages = db
    .all<ListedMessage>(
      `SELECT x.*, u.nickname, u.avatar, f.width, f.height,
         q.user_id AS quoted_by, w.nickname AS quoted_name, q.type AS quoted_type, q.content AS quoted_content,
         q.recalled_at AS quoted_recalled_at,
         EXISTS(SELECT 1 FROM marks WHERE user_id = m.user_id AND kind = 'hide' AND target_id = q.id)
           AND EXISTS(SELECT 1 FROM marks WHERE user_id = m.user_id AND kind = 'block' AND target_id = q.user_id)
           AS quoted_is_blocked
       FROM members m CROSS JOIN messages x ON x.chat_id = m.chat_id
       JOIN users u ON u.id = x.user_id
       LEFT JOIN files f ON f.key = x.media
       LEFT JOIN messages q ON q.id = x.quote_id
       LEFT JOIN users w ON w.id = q.user_id
       WHERE m.chat_id = :chatId AND m.user_id = :userId AND x.id < :before AND x.id > :after AND ${MESSAGE_VISIBLE}
       ORDER BY x.id ${after ? 'ASC' : 'DESC'} LIMIT :size`,
      { chatId, userId, before: before || Number.MAX_SAFE_INTEGER, after, size },
    )
    .map((message) => messageItem(context, userId, message))
  return after ? messages.reverse() : messages
}

/** Also updates the badges on the user's other devices. */
export function markRead({ db, pushFrame }: Context, userId: number, chatId: number, seen: number): void {
  const changed = db.run(
    `UPDATE members AS m SET
       read_id = (SELECT max(id) FROM messages WHERE chat_id = m.chat_id AND id <= :seen),
       unread = min(unread, (SELECT count(*) FROM (
         SELECT 1 FROM messages x WHERE x.chat_id = m.chat_id AND x.id > :seen AND x.user_id <> m.user_id
           AND x.recalled_at IS NULL AND ${MESSAGE_VISIBLE} LIMIT ${MAX_UNREAD})))
     WHERE m.chat_id = :chatId AND m.user_id = :userId AND m.unread > 0
       AND EXISTS(SELECT 1 FROM messages WHERE chat_id = m.chat_id AND id > m.read_id AND id <= :seen)`,
    { chatId, userId, seen },
  )
  if (changed) pushFrame(userId, { type: 'unread' })
}

function messageItem(context: Context, viewer: number, message: ListedMessage) {
  const isMe = message.user_id === viewer
  const isRecall = message.recalled_at !== null
  const { content, media } = isRecall
    ? { content: '', media: null }
    : shownCard(context, viewer, message.type, message)
  return {
    messageId: message.id,
    sessionId: message.chat_id,
    userId: message.user_id,
    nickname: message.nickname,
    avatar: mediaUrl(message.avatar),
    isMe,
    messageType: message.type,
    content,
    imageUrl: mediaUrl(media),
    addtime: message.created_at,
    isRecall,
    ...(isRecall && { recallTime: timeText(message.recalled_at) }),
    ...(!isRecall && sizeOf(context, message)),
    ...(!isRecall && quoteOf(message, viewer)),
    // Lets the sender's app recognise its own message.
    ...(isMe && { clientMsgId: message.client_id ?? '' }),
  }
}

/** Lets the app reserve the space of a picture or video. A video without a cover shows its first frame. */
function sizeOf(context: Context, { type, width, height, media }: ListedMessage) {
  if (type === MESSAGE.image) return { width, height }
  if (type !== MESSAGE.video) return {}
  const cover = media?.replace(/\.\w+$/, '_cover.jpg') ?? ''
  return { videoWidth: width, videoHeight: height, poster: findFile(context, cover) ? mediaUrl(cover) : '' }
}

function quoteOf(message: ListedMessage, viewer: number) {
  const { quote_id, quoted_by, quoted_name, quoted_type, quoted_content, quoted_recalled_at } = message
  if (!quote_id || quoted_type === null || message.quoted_is_blocked) return {}
  return {
    quoteId: quote_id,
    quoteSender: quoted_by === viewer ? '我' : (quoted_name ?? ''),
    quoteContent: quoted_recalled_at ? '消息已撤回' : messageSummary(quoted_type, quoted_content ?? ''),
  }
}

/** Recalls a message for everyone. Idempotent: a repeated recall returns the time of the first. */
export async function recallMessage(context: Context, userId: number, messageId: number): Promise<number> {
  const { db, now, pushFrame } = context
  const message = findMessage(context, userId, messageId)
  if (message.user_id !== userId) fail(460, '无权撤回该消息')
  if (message.recalled_at) return message.recalled_at
  if (now() - message.created_at > RECALL_WINDOW_MS) fail(460, '消息发送超过90秒，无法撤回')

  const recalledAt = now()
  db.transaction(() => {
    db.run('UPDATE messages SET recalled_at = ? WHERE id = ?', recalledAt, messageId)
    db.run(
      `UPDATE members SET unread = unread - 1 WHERE chat_id = :chat AND user_id <> :userId AND unread > 0
         AND read_id < :id AND NOT EXISTS(SELECT 1 FROM marks
           WHERE user_id = members.user_id AND kind = 'hide' AND target_id = :id)`,
      { chat: message.chat_id, userId, id: messageId },
    )
  })
  for (const member of memberIds(context, message.chat_id)) {
    pushFrame(member, { type: 'message', sessionId: message.chat_id })
    if (member !== userId) pushFrame(member, { type: 'unread' })
  }
  await removeLeftovers(context, 'message', [messageId])
  return recalledAt
}

/** Hides a message from the user only. */
export function hideMessage(context: Context, userId: number, messageId: number): void {
  const { chat_id } = findMessage(context, userId, messageId)
  setMark(context, userId, 'hide', messageId)
  context.pushFrame(userId, { type: 'message', sessionId: chat_id, gone: [messageId, messageId] })
}

function findMessage(context: Context, userId: number, messageId: number): MessageRow {
  const message =
    context.db.get<MessageRow>('SELECT * FROM messages WHERE id = ?', messageId) ?? fail(404, '消息不存在')
  ownChat(context, userId, message.chat_id)
  return message
}
