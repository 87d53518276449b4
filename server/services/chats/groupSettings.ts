/*
 * Changes the settings stored on a group's chat row: the owner can save name, intro, picture and
 * members' roles, and an administrator can also write the notice. Both entry points begin with
 * requireGroupRole, so nothing is written before the rank is checked. A save checks name and
 * picture first, then writes the chat row and the roles in one transaction, and tells the members'
 * devices last.
 */
import { truncate } from '#shared/characters'
import type { Context } from '../../context'
import { plainText } from '../../http/input'
import { mediaKey } from '../../http/media'
import { fail } from '../../http/reply'
import { findFile } from '../files/files'
import { requireGroupRole } from './groupMembers'
import { pushGroupUpdate } from './groups'
import { TEXT_LIMITS } from '#shared/textLimits'
import { GROUP_ROLE } from '#shared/messages'

/** Equals the limit for new groups, so that saving other settings doesn't truncate the name. */
const MAX_NAME_CHARS = 200
const MAX_INTRO_CHARS = TEXT_LIMITS.group.intro

/** Changes by the owner; undefined fields stay as they are. */
export interface GroupChange {
  name?: string
  intro?: string
  avatar?: string
  /** [{ userId, role }], not yet validated. */
  roles?: unknown
}

export function saveGroup(context: Context, userId: number, groupId: number, change: GroupChange): void {
  const { group } = requireGroupRole(context, userId, groupId, GROUP_ROLE.owner, '只有群主可以管理群聊')
  // Defaults apply only to undefined. An empty intro is therefore saved and clears the old one,
  // while an empty name fails below.
  const { name = group.name ?? '', intro = group.intro ?? '' } = change
  if (!name) fail(400, '请输入群名称')

  const avatar = change.avatar === undefined ? group.avatar : pictureKey(context, change.avatar, group.avatar)
  const { db } = context
  db.transaction(() => {
    db.run(
      'UPDATE chats SET name = ?, intro = ?, avatar = ? WHERE id = ?',
      truncate(name, MAX_NAME_CHARS),
      truncate(intro, MAX_INTRO_CHARS),
      avatar,
      groupId,
    )
    // The WHERE clause skips the owner and anyone who has left, so a list from an outdated screen
    // can't demote the owner. If a member is listed twice, the later role stays.
    for (const { userId: member, role } of readRoles(change.roles))
      db.run(
        `UPDATE members SET role = ? WHERE chat_id = ? AND user_id = ? AND role <> ${GROUP_ROLE.owner} AND left_at IS NULL`,
        role,
        groupId,
        member,
      )
  })
  pushGroupUpdate(context, groupId)
}

/**
 * An empty key becomes null, which removes the picture, so groupPicture falls back to the members'
 * avatars. The current key is accepted without looking up its file; a new one must be an image
 * that isn't private.
 */
function pictureKey(context: Context, sent: string, current: string | null): string | null {
  const key = mediaKey(sent)
  if (!key || key === current) return key || null
  const file = findFile(context, key)
  return file?.kind === 'image' && !file.private ? key : fail(400, '头像不存在，请重新上传')
}

/** Ignores the role of owner: another member only gets it when the owner leaves. */
function readRoles(sent: unknown): { userId: number; role: number }[] {
  const list = Array.isArray(sent) ? (sent as ({ userId?: unknown; role?: unknown } | null)[]) : []
  return list
    .map((change) => ({
      userId: Number(plainText(change?.userId)),
      role: Number(plainText(change?.role)),
    }))
    .filter(
      ({ userId, role }) =>
        Number.isSafeInteger(userId) && [GROUP_ROLE.admin, GROUP_ROLE.member].includes(role as 1),
    )
}

export function saveAnnouncement(context: Context, userId: number, groupId: number, text: string): void {
  requireGroupRole(context, userId, groupId, GROUP_ROLE.admin, '无权限编辑公告')
  context.db.run('UPDATE chats SET notice = ? WHERE id = ?', text, groupId)
}
