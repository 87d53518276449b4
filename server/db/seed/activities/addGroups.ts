/*
 * Opens a group chat for each public activity that hasn't ended, has at least five sold places and
 * isn't hosted by the planner account. The host owns the group and writes its first message.
 * Members come from the orders, so activities and tickets must be added before.
 */
import { HOUR_MS } from '#shared/durations'
import { GROUP_ROLE, MESSAGE } from '#shared/messages'
import type { Context } from '../../../context'
import { KIND } from '../../../services/content/kinds'
import { AUTHOR_IDS } from '../authors'

interface GroupActivity {
  id: number
  user_id: number
  title: string
  avatar: string
}

/**
 * The host isn't counted, so a group has at most 13 members.
 */
const MAX_GUESTS = 12

/** Adds group chats for the guests of activities. The main account is in none of them. */
export function addActivityGroups({ db, now }: Context): void {
  const activities = db.all<GroupActivity>(
    `SELECT id, user_id, title, imgs AS avatar FROM content
     WHERE kind = ${KIND.activity} AND public = 1 AND end_at > ? AND sold >= 5 AND user_id <> ?`,
    now(),
    AUTHOR_IDS.planner,
  )
  for (const { id, user_id, title, avatar } of activities) {
    // Chat, memberships and message share this one time.
    const created_at = now() - 30 * HOUR_MS
    const chat_id = db.insert('chats', {
      kind: 'group',
      name: title,
      avatar: avatar.split(';')[0],
      owner_id: user_id,
      content_id: id,
      created_at,
    })
    // A buyer may have several orders, hence `DISTINCT`. The host is left out here because the
    // loop below adds them as owner.
    const guests = db.column(
      'SELECT DISTINCT buyer_id FROM orders WHERE content_id = ? AND buyer_id NOT IN(?, ?) LIMIT ?',
      id,
      user_id,
      AUTHOR_IDS.planner,
      MAX_GUESTS,
    )
    for (const member of [user_id, ...guests])
      db.insert('members', {
        chat_id,
        user_id: member,
        role: member === user_id ? GROUP_ROLE.owner : GROUP_ROLE.member,
        joined_at: created_at,
      })
    db.insert('messages', {
      chat_id,
      user_id,
      type: MESSAGE.text,
      content: '大家好，集合地点见活动页面，有事在这里说一声',
      created_at,
    })
  }
}
