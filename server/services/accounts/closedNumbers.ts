import type { Context } from '../../context'
import { signature } from '../secrets'

/**
 * Blocks and reports survive the deletion of an account: otherwise the blocked user could sign up again with the same
 * phone number and continue. The number itself is deleted; its keyed hash stays until the last block is lifted and the
 * last report dismissed, when a trigger deletes it.
 */
const hashNumber = ({ secret }: Context, phone: string): string =>
  signature(secret, `closed account ${phone}`)

/**
 * Stores the hash before an account is deleted, if others have blocked or reported the user. Reports of content that is
 * deleted with the account then apply to the user.
 */
export function rememberNumber(context: Context, userId: number, keepContent: boolean): void {
  const { db } = context
  db.run(
    `UPDATE reports SET type = 'user', target_id = :userId WHERE type = 'lord' AND EXISTS(SELECT 1 FROM content
       WHERE id = reports.target_id AND user_id = :userId AND deleted_at IS NULL AND NOT (public AND :keepContent))`,
    { userId, keepContent: Number(keepContent) },
  )
  const phone = db.value<string | null>(
    `SELECT phone FROM users WHERE id = :userId AND (
       EXISTS(SELECT 1 FROM marks WHERE kind = 'block' AND target_id = :userId)
       OR EXISTS(SELECT 1 FROM reports WHERE type = 'user' AND target_id = :userId))`,
    { userId },
  )
  if (phone) db.insert('closed_numbers', { user_id: userId, hash: hashNumber(context, phone) })
}

/** Moves blocks and reports from deleted accounts to a new one with the same phone number. */
export function inheritBlocks(context: Context, userId: number, phone: string): void {
  const { db } = context
  for (const closed of db.column(
    'SELECT user_id FROM closed_numbers WHERE hash = ?',
    hashNumber(context, phone),
  )) {
    db.run("UPDATE OR IGNORE marks SET target_id = ? WHERE kind = 'block' AND target_id = ?", userId, closed)
    db.run("UPDATE reports SET target_id = ? WHERE type = 'user' AND target_id = ?", userId, closed)
    db.run('DELETE FROM closed_numbers WHERE user_id = ?', closed)
  }
}
