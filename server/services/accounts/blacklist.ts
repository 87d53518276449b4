/*
 * Lists, adds and lifts the blocks of a user, kept as `marks` rows of kind 'block'. A row with a
 * null `closed_id` is an entry of the list; one with a `closed_id` was inherited by a newer
 * account and hangs on the entry of the deleted one. Clients lift a block by the id of its entry,
 * not by the user's id.
 */
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { type Page, type Paging, selectPage } from '../../http/paging'
import { fail } from '../../http/reply'
import { quitGroup } from '../chats/groupMembers'
import { hasMark, setMark, unfollow } from '../content/marks'
import { reopenTickets, restTickets } from '../orders/restingTickets'
import { requireExistingUser, visibleField, type UserRow } from './users'

type BlockedUser = Pick<UserRow, 'nickname' | 'avatar' | 'industry' | 'province' | 'city' | 'hidden'> & {
  mark_id: number
  deleted_at: number | null
}

/** Blocks that a new account has inherited belong to the entry of the deleted one. */
export const blacklist = ({ db }: Context, me: number, paging: Paging): Page<BlacklistEntry> =>
  selectPage(
    db,
    `SELECT m.id AS mark_id, u.nickname, u.avatar, u.industry, u.province, u.city, u.hidden, u.deleted_at
     FROM marks m JOIN users u ON u.id = m.target_id
     WHERE m.user_id = :me AND m.kind = 'block' AND m.closed_id IS NULL ORDER BY m.at DESC, m.id DESC`,
    { me },
    paging,
    blacklistEntry,
  )

export type BlacklistEntry = ReturnType<typeof blacklistEntry>

/**
 * `id` is that of the mark, which `unblock` expects. The set merges equal names: a province and
 * city both called "上海" give "上海" once, and empty parts leave no stray space.
 */
const blacklistEntry = (user: BlockedUser) => ({
  id: user.mark_id,
  nickname: user.nickname,
  avatar: mediaUrl(user.avatar),
  industry: visibleField(user, 'industry'),
  address: [...new Set([visibleField(user, 'province'), visibleField(user, 'city')])]
    .filter(Boolean)
    .join(' '),
  isDeleted: user.deleted_at !== null,
})

/**
 * Blocks a user, and ends following in both directions. Their tickets for coming events of the blocker rest, and they
 * leave the group chats of these events. Idempotent.
 */
export function block(context: Context, me: number, userId: number): void {
  if (me === userId) fail(400, '不能拉黑自己')
  requireExistingUser(context.db, userId)
  context.db.transaction(() => {
    const inherited = "kind = 'block' AND closed_id IS NOT NULL" // replaced by a block with an entry of its own
    // Afterwards this block stands alone: lifting the entry of the deleted account no longer lifts
    // it.
    context.db.run(`DELETE FROM marks WHERE user_id = ? AND target_id = ? AND ${inherited}`, me, userId)
    setMark(context, me, 'block', userId)
    for (const [one, other] of [
      [me, userId],
      [userId, me],
    ])
      if (hasMark(context, one, 'follow', other)) unfollow(context, one, other)
  })
  restTickets(context, userId, me)
  for (const group of context.db.column(GROUPS_OF_GUEST, { me, userId })) quitGroup(context, userId, group)
}

/**
 * Covers just the blocker's own events. Groups the guest has already left don't match.
 */
const GROUPS_OF_GUEST = `SELECT g.id FROM chats g JOIN members m ON m.chat_id = g.id JOIN content c ON c.id = g.content_id
  WHERE m.user_id = :userId AND m.left_at IS NULL AND c.user_id = :me`

export function unblock(context: Context, me: number, entryId: number): void {
  const blocked = context.db.value<number>(
    "SELECT target_id FROM marks WHERE id = ? AND user_id = ? AND kind = 'block'",
    entryId,
    me,
  )
  // An entry that is already gone, or belongs to someone else, is ignored, so a repeated request
  // does no harm.
  if (!blocked) return
  // Also lifts inherited blocks. If account 7 was deleted and 12 inherited its block, that row has
  // target 12 and `closed_id` 7, so lifting the entry for 7 removes both.
  context.db.run(
    "DELETE FROM marks WHERE user_id = :me AND kind = 'block' AND :blocked IN(target_id, closed_id)",
    { me, blocked },
  )
  reopenTickets(context, blocked, { organiser: me })
}
