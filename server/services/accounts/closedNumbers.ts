// Blocks, reports and a suspension survive the deletion of an account: otherwise its user could sign up again with the
// same phone number and continue. The number itself is deleted. Its keyed hash stays for `NUMBER_PAUSE_MS`, or until the
// last block is lifted and the last report dismissed, when a trigger deletes it.
import { DAY_MS } from '#shared/durations'
import type { Context } from '../../context'
import { signature } from '../secrets'

/** After this time, a phone number that was given up gets a new holder, who mustn't inherit anything. */
const NUMBER_PAUSE_MS = 90 * DAY_MS

const hashNumber = ({ secret }: Context, phone: string): string =>
  signature(secret, `closed account ${phone}`)

/**
 * Stores the hash before an account is deleted, if the user is suspended or others have blocked or reported them.
 * Reports of content that is deleted with the account then apply to the user.
 */
export function rememberNumber(context: Context, userId: number, keepContent: boolean): void {
  const { db } = context
  db.run(
    `UPDATE reports SET type = 'user', target_id = :userId WHERE type = 'lord' AND EXISTS(SELECT 1 FROM content
       WHERE id = reports.target_id AND user_id = :userId AND deleted_at IS NULL AND NOT (public AND :keepContent))`,
    { userId, keepContent: Number(keepContent) },
  )
  const user = db.get<Suspension & { phone: string | null }>(
    `SELECT phone, suspended, suspended_at FROM users WHERE id = :userId AND (suspended IS NOT NULL
       OR EXISTS(SELECT 1 FROM marks WHERE kind = 'block' AND target_id = :userId)
       OR EXISTS(SELECT 1 FROM reports WHERE type = 'user' AND target_id = :userId))`,
    { userId },
  )
  if (!user?.phone) return
  const { phone, ...suspension } = user
  db.insert('closed_numbers', { user_id: userId, hash: hashNumber(context, phone), ...suspension })
}

interface Suspension {
  suspended: string | null
  suspended_at: number | null
}

/**
 * Extends blocks, reports and the suspension of deleted accounts to a new one with the same phone number. In the
 * blacklist the deleted account stays: the new one may have been made to get away from the user who had blocked the old one.
 */
export function inheritBlocks(context: Context, userId: number, phone: string): void {
  const { db } = context
  deleteOldNumbers(context)
  const accounts = db.all<Suspension & { closed: number }>(
    'SELECT user_id AS closed, suspended, suspended_at FROM closed_numbers WHERE hash = ?',
    hashNumber(context, phone),
  )
  for (const { closed, ...suspension } of accounts) {
    if (suspension.suspended)
      db.run('UPDATE users SET suspended = :suspended, suspended_at = :suspended_at WHERE id = :userId', {
        ...suspension,
        userId,
      })
    db.run(
      `INSERT OR IGNORE INTO marks(user_id, kind, target_id, at, closed_id)
       SELECT user_id, kind, :userId, at, ifnull(closed_id, target_id) FROM marks WHERE kind = 'block' AND target_id = :closed`,
      { userId, closed },
    )
    db.run(
      `UPDATE reports SET target_id = :userId, closed_id = ifnull(closed_id, target_id)
       WHERE type = 'user' AND target_id = :closed`,
      { userId, closed },
    )
    db.run('DELETE FROM closed_numbers WHERE user_id = ?', closed)
  }
}

/**
 * Takes the phone number from an account that has been suspended for `NUMBER_PAUSE_MS`, so that a new holder can sign
 * up. The account itself stays suspended.
 */
export const releaseSuspendedNumber = ({ db, now }: Context, phone: string): void =>
  void db.run(
    'UPDATE users SET phone = NULL, password = NULL WHERE phone = ? AND suspended_at <= ?',
    phone,
    now() - NUMBER_PAUSE_MS,
  )

/** Background job: deletes the hashes of numbers that may have a new holder. */
export function deleteOldNumbers({ db, now }: Context): void {
  db.run(
    'DELETE FROM closed_numbers WHERE (SELECT deleted_at FROM users WHERE id = closed_numbers.user_id) <= ?',
    now() - NUMBER_PAUSE_MS,
  )
}
