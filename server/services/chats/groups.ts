/*
 * Creates groups, describes them to users, and handles joining, leaving and the change of owner.
 * Ownership is recorded twice, as owner_id on the chat and as a role on a membership, so each
 * transaction here that changes it has to write both. Leaving and closing only set left_at and
 * closed_at; the rows stay, which lets joinGroup revive a membership or an activity's closed
 * group. Creating and joining push their frames after the transaction, when the new members can be
 * read.
 */
import { GROUP_ROLE, MESSAGE, NOTICE } from '#shared/messages'
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { fail } from '../../http/reply'
import { friendsAmong } from '../accounts/people'
import { DELETED_NAME, findUser } from '../accounts/users'
import { type ChatRow, GROUP_GONE, isMember, memberIds, ownChat } from './chats'
import { addNotice, type NewNotice } from '../notices'
import { named } from '../noticeTexts'
import { groupPicture } from './groupPicture'
import { followsOwner, isInvited, isOrganiser, requireJoinRight } from './groupRights'

/**
 * Cuts only the list. countMembers counts everyone, so a group of 1200 reports 1200 members but
 * lists 1000.
 */
const MAX_MEMBERS_SHOWN = 1000

/**
 * A closed group counts as missing here. joinGroup runs its own query because an organiser may
 * reopen one.
 */
const findGroup = ({ db }: Context, groupId: number): ChatRow | undefined =>
  db.get<ChatRow>("SELECT * FROM chats WHERE id = ? AND kind = 'group' AND closed_at IS NULL", groupId)

export const existingGroup = (context: Context, groupId: number): ChatRow =>
  findGroup(context, groupId) ?? fail(404, GROUP_GONE)

const countMembers = ({ db }: Context, groupId: number): number =>
  db.value('SELECT count(*) FROM members WHERE chat_id = ? AND left_at IS NULL', groupId)!

export interface NewGroup {
  name: string
  intro: string
  memberIds: number[]
  /**
   * Stored as `open`: requireJoinRight then asks for no invitation, except from users who were
   * removed.
   */
  isPublic: boolean
  needFollow: boolean
}

/**
 * Shared by createGroup and redactFounder, so that the redacted line keeps the same wording.
 */
const creationText = (name: string): string => `${name}创建了群聊`

/** Removes a deleted user's name from the first message of the groups that they created. */
export const redactFounder = ({ db }: Context, userId: number): void =>
  void db.run(
    `UPDATE messages SET content = :line WHERE user_id = :userId AND type = ${MESSAGE.system} AND id IN (
       SELECT (SELECT min(id) FROM messages WHERE chat_id = m.chat_id) FROM members m WHERE m.user_id = :userId)`,
    { userId, line: creationText(DELETED_NAME) },
  )

/** Users who aren't friends of the owner are left out. */
export function createGroup(context: Context, owner: number, group: NewGroup): number {
  const { db, now, pushFrame } = context
  if (!group.name) fail(400, '请输入群名称')

  const friends = friendsAmong(context, owner, group.memberIds)
  // An empty list is fine and creates a group of the owner alone. It fails only if users were
  // chosen and none is a friend: three ids with one friend among them give a group of two.
  if (group.memberIds.length && !friends.length) fail(460, '只能邀请好友进群')
  const chatId = db.transaction(() => {
    const id = db.insert('chats', {
      kind: 'group',
      name: group.name,
      intro: group.intro,
      owner_id: owner,
      open: Number(group.isPublic),
      need_follow: Number(group.needFollow),
      created_at: now(),
    })
    for (const user_id of [owner, ...friends])
      db.insert('members', {
        chat_id: id,
        user_id,
        role: user_id === owner ? GROUP_ROLE.owner : GROUP_ROLE.member,
        joined_at: now(),
      })
    // Must stay the first message of the chat, since redactFounder finds it by the lowest id.
    db.insert('messages', {
      chat_id: id,
      user_id: owner,
      type: MESSAGE.system,
      content: creationText(findUser(db, owner)!.nickname),
      created_at: now(),
    })
    return id
  })
  // Updates the chat lists on all members' devices.
  for (const member of [owner, ...friends]) pushFrame(member, { type: 'unread' })
  return chatId
}

/**
 * Reports a missing or closed group as a status instead of failing. The owner counts as following.
 */
export function groupAccess(context: Context, userId: number, groupId: number) {
  const group = findGroup(context, groupId)
  if (!group) return { joined: false, needFollow: 0, isFollowing: false, status: 'group_not_exist' }
  return {
    joined: isMember(context, userId, groupId),
    needFollow: group.need_follow,
    isFollowing: followsOwner(context, userId, group),
    creatorId: group.owner_id,
  }
}

/** For a private group, users who are neither members nor invited only get the number of members. */
export function groupInfo(context: Context, userId: number, groupId: number) {
  const group = existingGroup(context, groupId)
  // Three levels of access: members and visitors of an open group see everything but the notice,
  // which is for members; invited users see the group's own name, picture and intro; others see
  // blanks.
  const mayKnowMembers = Boolean(group.open) || isMember(context, userId, groupId)
  const { name, avatar, intro } =
    mayKnowMembers || isInvited(context, userId, group) ? group : { name: '', avatar: '', intro: '' }
  // groupPicture may join members' avatars, which would reveal who is in a private group. Invited
  // users therefore get only the picture set for the group itself, if there is one.
  return {
    sessionName: name ?? '',
    sessionAvatar: mayKnowMembers ? groupPicture(context, group) : mediaUrl(avatar),
    sessionIntro: intro ?? '',
    memberCount: countMembers(context, groupId),
    ...(isMember(context, userId, groupId) && { announcement: group.notice ?? '' }),
  }
}

/** The members, for members only: owner, administrators, then the others in the order of joining. */
export function listMembers(context: Context, userId: number, groupId: number) {
  ownChat(context, userId, groupId)
  return context.db
    .all<{ id: number; role: number; nickname: string; avatar: string | null }>(
      `SELECT u.id, m.role, u.nickname, u.avatar FROM members m JOIN users u ON u.id = m.user_id
       WHERE m.chat_id = ? AND m.left_at IS NULL ORDER BY m.role, m.joined_at, m.user_id LIMIT ${MAX_MEMBERS_SHOWN}`,
      groupId,
    )
    .map((member) => ({
      userId: member.id,
      role: member.role,
      userName: member.nickname,
      userAvatar: mediaUrl(member.avatar),
    }))
}

/** Updates the group's name and number of members on its members' devices. */
export function pushGroupUpdate(context: Context, groupId: number): void {
  for (const member of memberIds(context, groupId))
    context.pushFrame(member, { type: 'group', sessionId: groupId })
}

/** New members don't see earlier messages. The organiser of an activity can always return to its group. */
export function joinGroup(context: Context, userId: number, groupId: number): void {
  const { db, now } = context
  const group = db.get<ChatRow>("SELECT * FROM chats WHERE id = ? AND kind = 'group'", groupId)
  const isOwnActivity = group !== undefined && isOrganiser(context, userId, group)
  if (!group || (group.closed_at && !isOwnActivity)) return fail(404, GROUP_GONE)
  // Returning early keeps the membership as it is; going on would move clear_id and hide the
  // history so far. A closed group skips this check, so that its organiser gets through to reopen
  // it.
  if (!group.closed_at && isMember(context, userId, groupId)) return
  // The organiser is exempt from all join rules, even after being removed.
  if (!isOwnActivity) requireJoinRight(context, userId, group)

  db.transaction(() => {
    // Has to run before the insert. Afterwards it would mark the organiser's new membership as
    // left in a closed group, and turn their owner role into administrator.
    if (isOwnActivity) takeOverGroup(context, userId, group)
    // Sets clear_id and read_id to the newest message: if that is 120, the member starts with 121,
    // and with 0 in an empty chat. A returning member's old row is reset by the conflict branch,
    // including `removed` and `hidden`. `WHERE true` keeps the parser from reading ON CONFLICT as
    // a join condition of the SELECT.
    db.run(
      `INSERT INTO members(chat_id, user_id, role, joined_at, clear_id, read_id)
         SELECT :groupId, :userId, :role, :now, last, last
         FROM (SELECT coalesce(max(id), 0) AS last FROM messages WHERE chat_id = :groupId) WHERE true
       ON CONFLICT(chat_id, user_id) DO UPDATE SET joined_at = excluded.joined_at, clear_id = excluded.clear_id,
         read_id = excluded.read_id, left_at = NULL, removed = 0, role = excluded.role, hidden = 0, unread = 0`,
      { groupId, userId, role: isOwnActivity ? GROUP_ROLE.owner : GROUP_ROLE.member, now: now() },
    )
  })
  pushGroupUpdate(context, groupId)
}

/** Makes a returning organiser the owner again. A group that was closed begins anew, without its earlier members. */
function takeOverGroup({ db, now }: Context, userId: number, { id, closed_at }: ChatRow): void {
  if (closed_at) db.run('UPDATE members SET left_at = ? WHERE chat_id = ? AND left_at IS NULL', now(), id)
  // In a group that is still open, the previous owner stays on as administrator, so there is one
  // owner once joinGroup has written the organiser's row.
  db.run('UPDATE members SET role = ? WHERE chat_id = ? AND role = ?', GROUP_ROLE.admin, id, GROUP_ROLE.owner)
  db.run('UPDATE chats SET owner_id = ?, closed_at = NULL WHERE id = ?', userId, id)
}

/**
 * Ends a membership. If the owner leaves, the administrator who joined first takes over, or else the member
 * who joined first. If nobody is left, the group is closed.
 */
export function endMembership(context: Context, userId: number, chatId: number): void {
  const { db, now } = context
  db.transaction(() => {
    // Comes before the search for a successor, which looks only at current members and so can't
    // pick the one who is leaving. Resetting the role means that no former member keeps a rank.
    db.run(
      `UPDATE members SET left_at = ?, role = ${GROUP_ROLE.member}
       WHERE chat_id = ? AND user_id = ? AND left_at IS NULL`,
      now(),
      chatId,
      userId,
    )
    const { name, owner_id } = db.get<ChatRow>('SELECT * FROM chats WHERE id = ?', chatId)!
    if (owner_id !== userId) return

    // Relies on administrators having a lower role number than members: an administrator who
    // joined last week precedes a member who joined last year. The user id settles equal times.
    const newOwner = db.value<number>(
      'SELECT user_id FROM members WHERE chat_id = ? AND left_at IS NULL ORDER BY role, joined_at, user_id',
      chatId,
    )
    if (newOwner) {
      db.run('UPDATE chats SET owner_id = ? WHERE id = ?', newOwner, chatId)
      db.run(
        'UPDATE members SET role = ? WHERE chat_id = ? AND user_id = ?',
        GROUP_ROLE.owner,
        chatId,
        newOwner,
      )
      const notice: NewNotice = {
        user_id: newOwner,
        type: NOTICE.system,
        title: '群聊通知',
        content: `原群主已离开，你已成为${named(name ?? '群聊')}的群主`,
        link: `/pages/messages/group_chat?sessionId=${chatId}`,
      }
      addNotice(context, notice, { isEssential: true })
    } else {
      // From now on findGroup ignores the group. owner_id still names the last owner; only
      // joinGroup, for the organiser of its activity, opens it again.
      db.run('UPDATE chats SET closed_at = ? WHERE id = ?', now(), chatId)
    }
  })
}
