/*
 * Finds and opens chats and decides who may use them. A private chat is found by a key made of
 * both user ids, while access depends on a row in `members` whose `left_at` is null. Refusals end
 * in `fail` with a text for the user, so callers of `ownChat` can go on with a valid row.
 */
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { hasBlocked } from '../accounts/anonymity'
import { findUser, requireExistingUser } from '../accounts/users'

export interface ChatRow {
  id: number
  kind: 'user' | 'group'
  /**
   * The key from `pairOf`, set when a private chat is created.
   */
  pair: string | null
  name: string | null
  avatar: string | null
  intro: string | null
  notice: string | null
  owner_id: number | null
  open: number
  need_follow: number
  content_id: number | null
  created_at: number
  /**
   * Null while the chat is open; once it is set, `ownChat` refuses everyone.
   */
  closed_at: number | null
}

/**
 * Puts the smaller id first so that both users get the same key: 7 and 3 give "3-7", as do 3 and
 * 7.
 */
const pairOf = (one: number, other: number) => `${Math.min(one, other)}-${Math.max(one, other)}`

/**
 * Undefined if the two have no chat yet. Asking for a chat with oneself fails instead.
 */
export const findPrivateChat = ({ db }: Context, me: number, other: number): number | undefined =>
  me === other
    ? fail(400, '不能和自己聊天')
    : db.value('SELECT id FROM chats WHERE pair = ?', pairOf(me, other))

/** Finds or creates the private chat of two users. */
export function openPrivateChat(context: Context, me: number, other: number): number {
  const { db, now } = context
  // The lookup and the inserts form one unit, so a failure can't leave a chat without its members.
  return db.transaction(() => {
    const existing = findPrivateChat(context, me, other)
    // Stands before the return so that it also applies to a chat that already exists.
    requireExistingUser(db, other)
    if (existing) return existing

    const chat = db.insert('chats', { kind: 'user', pair: pairOf(me, other), created_at: now() })
    // Both users need a row, since `ownChat` admits members only.
    for (const user_id of [me, other]) db.insert('members', { chat_id: chat, user_id, joined_at: now() })
    return chat
  })
}

/** Shown to removed users in a chat that they still have open, and when they try to join again. */
export const REMOVED_FROM_GROUP = '你已被移出群聊，需要重新邀请才能加入'
export const GROUP_GONE = '群聊不存在或已解散'

/** Finds a chat of which the user is a member, or fails with the reason. */
export function ownChat({ db }: Context, userId: number, chatId: number): ChatRow {
  return (
    db.get<ChatRow>(
      `SELECT c.* FROM chats c JOIN members m ON m.chat_id = c.id
       WHERE c.id = ? AND m.user_id = ? AND m.left_at IS NULL AND c.closed_at IS NULL`,
      chatId,
      userId,
    ) ?? fail(460, refusalReason(db, userId, chatId))
  )
}

/**
 * Runs only after `ownChat` has found nothing. It ignores `left_at` on purpose, since the row of a
 * former member holds the reason.
 */
function refusalReason(db: Context['db'], userId: number, chatId: number): string {
  const membership = db.get<{ removed: number; closed_at: number | null }>(
    'SELECT m.removed, c.closed_at FROM members m JOIN chats c ON c.id = m.chat_id WHERE c.id = ? AND m.user_id = ?',
    chatId,
    userId,
  )
  // Comes first, so a removed member of a dissolved group reads that the group is gone. Users
  // without any membership get the general refusal.
  if (membership?.closed_at) return GROUP_GONE
  return membership?.removed ? REMOVED_FROM_GROUP : '无权访问该会话'
}

export const isMember = ({ db }: Context, userId: number, chatId: number): boolean =>
  db.value('SELECT 1 FROM members WHERE chat_id = ? AND user_id = ? AND left_at IS NULL', chatId, userId) ===
  1

export const memberIds = ({ db }: Context, chatId: number): number[] =>
  db
    .all<{ user_id: number }>('SELECT user_id FROM members WHERE chat_id = ? AND left_at IS NULL', chatId)
    .map((member) => member.user_id)

/** Refuses messages to deleted accounts, and between users of whom one has blocked the other. */
export function requireMessagingAllowed(context: Context, sender: number, receiver: number): void {
  if (!findUser(context.db, receiver)) fail(460, '对方已注销账号，无法发送消息')
  // `hasBlocked` takes the one who blocks first. If both have blocked each other, the sender is
  // told of the receiver's block.
  if (hasBlocked(context, receiver, sender)) fail(460, '对方已拒收你的消息')
  if (hasBlocked(context, sender, receiver)) fail(460, '你已拉黑对方，无法发送消息')
}
