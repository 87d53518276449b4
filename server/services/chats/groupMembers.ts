import { setImmediate } from 'node:timers/promises'
import { GROUP_ROLE, MESSAGE } from '#shared/messages'
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { fail, ApiError } from '../../http/reply'
import { BLOCKED } from '../accounts/anonymity'
import { isMember, memberIds, openPrivateChat, ownChat } from './chats'
import { existingGroup, endMembership, pushGroupUpdate } from './groups'
import { sendMessage } from './messages'

const MAX_CANDIDATES = 500

interface Candidate {
  id: number
  nickname: string
  avatar: string | null
}

/** Authorization: finds a group in which the user has at least this role, or fails with `refusal`. */
export function requireGroupRole(
  context: Context,
  userId: number,
  groupId: number,
  role: number,
  refusal: string,
) {
  existingGroup(context, groupId)
  const group = ownChat(context, userId, groupId)
  const own = roleOf(context, userId, groupId)!
  if (own > role) fail(460, refusal)
  return { group, role: own }
}

const roleOf = ({ db }: Context, userId: number, groupId: number): number | undefined =>
  db.value('SELECT role FROM members WHERE chat_id = ? AND user_id = ? AND left_at IS NULL', groupId, userId)

const requireGroupAdmin = (context: Context, userId: number, groupId: number, action: string) =>
  requireGroupRole(context, userId, groupId, GROUP_ROLE.admin, `只有群主/管理员可以${action}成员`)

/** The followers of ":me" who may be invited to ":groupId". */
const INVITABLE = `SELECT u.id, u.nickname, u.avatar FROM marks f JOIN users u ON u.id = f.user_id
  WHERE f.kind = 'follow' AND f.target_id = :me AND u.deleted_at IS NULL
    AND NOT EXISTS(SELECT 1 FROM members WHERE chat_id = :groupId AND user_id = u.id AND left_at IS NULL)
    AND u.id NOT IN ${BLOCKED}`

export function listInvitable(context: Context, me: number, groupId: number, keyword = '') {
  requireGroupAdmin(context, me, groupId, '添加')
  return context.db
    .all<Candidate>(
      `${INVITABLE} AND instr(folded_name(u.nickname), folded_name(:keyword)) ORDER BY f.at DESC LIMIT ${MAX_CANDIDATES}`,
      { me, groupId, keyword },
    )
    .map(candidateItem)
}

/** Members whom the user may remove, since their role is lower. */
export function listRemovable(context: Context, userId: number, groupId: number, keyword = '') {
  const { role } = requireGroupAdmin(context, userId, groupId, '移除')
  return context.db
    .all<Candidate>(
      `SELECT u.id, u.nickname, u.avatar FROM members m JOIN users u ON u.id = m.user_id
       WHERE m.chat_id = :groupId AND m.left_at IS NULL AND m.role > :role
         AND instr(folded_name(u.nickname), folded_name(:keyword))
       ORDER BY m.role, m.joined_at, u.id LIMIT ${MAX_CANDIDATES}`,
      { groupId, role, keyword },
    )
    .map(candidateItem)
}

const candidateItem = ({ id, nickname, avatar }: Candidate) => ({
  userId: id,
  nickname,
  avatar: mediaUrl(avatar),
})

/** Invites followers one by one, so that other requests run in between. Idempotent by `clientId`. */
export async function inviteMembers(
  context: Context,
  userId: number,
  groupId: number,
  userIds: number[],
  clientId?: string,
): Promise<void> {
  requireGroupAdmin(context, userId, groupId, '添加')
  const invited = context.db.all<Candidate>(
    `${INVITABLE} AND f.user_id IN (SELECT value FROM json_each(:ids)) ORDER BY f.at DESC`,
    { me: userId, groupId, ids: JSON.stringify(userIds) },
  )
  if (!invited.length) fail(460, '只能邀请关注你的人')
  for (const { id } of invited) {
    const { group } = requireGroupAdmin(context, userId, groupId, '添加') // the user's role may have changed
    try {
      const invitation = { type: MESSAGE.invitation, content: `|${group.id}`, clientId }
      sendMessage(context, userId, openPrivateChat(context, userId, id), invitation)
    } catch (error) {
      if (!(error instanceof ApiError)) throw error // skips users who can't be invited any more
    }
    await setImmediate()
  }
}

/** Idempotent: succeeds if the member has already left. */
export function removeMember(context: Context, userId: number, groupId: number, memberId: number): void {
  const { role } = requireGroupAdmin(context, userId, groupId, '移除')
  const memberRole = roleOf(context, memberId, groupId)
  if (memberRole === undefined) return
  if (memberRole <= role) fail(460, '无权移除该成员')

  endMembership(context, memberId, groupId)
  context.db.run('UPDATE members SET removed = 1 WHERE chat_id = ? AND user_id = ?', groupId, memberId)
  notifyRemoved(context, memberId, groupId)
  pushGroupUpdate(context, groupId)
}

/** Updates the user's chat lists. Pages on which the group is open show that access has ended. */
function notifyRemoved({ pushFrame }: Context, userId: number, groupId: number): void {
  pushFrame(userId, { type: 'message', sessionId: groupId })
  pushFrame(userId, { type: 'unread' })
}

/** Idempotent: also succeeds if the user was removed or the group was dissolved. */
export function quitGroup(context: Context, userId: number, groupId: number): void {
  const isClosed = context.db.value(
    "SELECT closed_at IS NOT NULL FROM chats WHERE id = ? AND kind = 'group'",
    groupId,
  )
  if (isClosed) return
  existingGroup(context, groupId)
  if (!isMember(context, userId, groupId)) return

  endMembership(context, userId, groupId)
  notifyRemoved(context, userId, groupId)
  pushGroupUpdate(context, groupId)
}

export function dissolveGroup(context: Context, userId: number, groupId: number): void {
  requireGroupRole(context, userId, groupId, GROUP_ROLE.owner, '只有群主可以解散群聊')
  context.db.run('UPDATE chats SET closed_at = ? WHERE id = ?', context.now(), groupId)
  for (const member of memberIds(context, groupId)) notifyRemoved(context, member, groupId)
}
