import { DAY_MS } from '#shared/durations'
import { GROUP_ROLE, MESSAGE } from '#shared/messages'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { hasBlocked } from '../accounts/anonymity'
import { findUser } from '../accounts/users'
import { ACTIVE_SIGNUP } from '../activities/companions'
import { hasMark } from '../content/marks'
import { type ChatRow, REMOVED_FROM_GROUP } from './chats'

const INVITATION_DAYS = 7

/**
 * SQL query: whether ":userId" has a valid invitation to ":groupId". It counts for users who could read it when it was
 * sent, as long as its sender is in the group; `sender` is a condition on the sender's membership "s".
 */
const invitation = (sender = 'true'): string => `
  SELECT 1 FROM messages x
  JOIN members m ON m.chat_id = x.chat_id AND m.user_id = :userId AND m.left_at IS NULL AND m.joined_at <= x.created_at
  JOIN members s ON s.chat_id = :groupId AND s.user_id = x.user_id AND s.left_at IS NULL AND ${sender}
  WHERE x.ref_id = :groupId AND x.type = ${MESSAGE.invitation} AND x.recalled_at IS NULL
    AND x.user_id <> :userId AND x.created_at > :since`

const invitationsSince = ({ now }: Context): number => now() - INVITATION_DAYS * DAY_MS

/** Whether the user has an invitation, or a ticket for the activity that the group belongs to. */
export function isInvited(context: Context, userId: number, { id, content_id }: ChatRow): boolean {
  const signUp = `SELECT 1 FROM orders WHERE buyer_id = :userId AND content_id = :content_id AND ${ACTIVE_SIGNUP}`
  const since = invitationsSince(context)
  return (
    context.db.value(`${invitation()} UNION ALL ${signUp}`, { userId, groupId: id, since, content_id }) === 1
  )
}

/** Whether the owner or an administrator has invited the user since their removal. */
function isInvitedAgain(context: Context, userId: number, groupId: number, removedAt: number): boolean {
  const since = Math.max(removedAt, invitationsSince(context))
  return context.db.value(invitation(`s.role < ${GROUP_ROLE.member}`), { userId, groupId, since }) === 1
}

export const followsOwner = (context: Context, userId: number, { owner_id }: ChatRow): boolean =>
  owner_id === userId || hasMark(context, userId, 'follow', owner_id ?? 0)

/** Whether the group belongs to an activity of the user. */
export const isOrganiser = ({ db }: Context, userId: number, { content_id }: ChatRow): boolean =>
  db.value(
    'SELECT 1 FROM content WHERE id = ? AND user_id = ? AND deleted_at IS NULL',
    content_id,
    userId,
  ) === 1

export const isBlockedByOwner = (context: Context, userId: number, { owner_id }: ChatRow): boolean =>
  hasBlocked(context, owner_id ?? 0, userId)

/** Fails with the reason if the user may not join the group. */
export function requireJoinRight(context: Context, userId: number, group: ChatRow): void {
  if (isBlockedByOwner(context, userId, group)) fail(460, '无法加入该群聊')
  if (findUser(context.db, group.owner_id ?? 0)?.suspended) fail(460, '群主已停用，暂时无法加入该群聊')
  if (group.need_follow && !followsOwner(context, userId, group)) fail(460, '需要先关注群主才能加入群聊')
  const removedAt = context.db.value(
    'SELECT left_at FROM members WHERE chat_id = ? AND user_id = ? AND removed = 1',
    group.id,
    userId,
  )
  if (removedAt) {
    if (!isInvitedAgain(context, userId, group.id, removedAt)) fail(460, REMOVED_FROM_GROUP)
  } else if (!group.open && !isInvited(context, userId, group)) {
    fail(
      460,
      group.content_id
        ? '报名活动后才能加入该群聊'
        : `加入该群聊需要群成员邀请，邀请${INVITATION_DAYS}天内有效`,
    )
  }
}
