import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'

const MAX_AVATARS = 4
export const DEFAULT_AVATAR = '/static/img/user.png'

/**
 * A group's own picture, or else the avatars of some members, joined by ";". "" if there is only one member,
 * or none of them has an avatar.
 */
export function groupPicture({ db }: Context, group: { id: number; avatar: string | null }): string {
  if (group.avatar) return mediaUrl(group.avatar)

  const members = db.all<{ avatar: string | null }>(
    `SELECT u.avatar FROM members m JOIN users u ON u.id = m.user_id
     WHERE m.chat_id = ? AND m.left_at IS NULL ORDER BY m.user_id LIMIT ${MAX_AVATARS}`,
    group.id,
  )
  const hasCollage = members.length > 1 && members.some(({ avatar }) => avatar)
  return hasCollage ? members.map(({ avatar }) => mediaUrl(avatar) || DEFAULT_AVATAR).join(';') : ''
}
