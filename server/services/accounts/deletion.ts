import { setImmediate } from 'node:timers/promises'
import { NOTICE } from '#shared/messages'
import type { Context } from '../../context'
import { giveUpTickets } from '../orders/restingTickets'
import { redactFounder, endMembership } from '../chats/groups'
import { addEvent } from '../content/marks'
import { removeUnusedFiles } from '../files/unusedFiles'
import { inBatches, removeLeftovers } from '../leftovers'
import { redactBuyers } from '../orders/personalData'
import { notifyBuyerGone } from '../orders/calledOff'
import { callOffSales } from '../orders/calledOffEvents'
import { sha256 } from '../secrets'
import { rememberNumber } from './closedNumbers'
import { rememberSeller } from './closedSellers'
import { endSessions } from './sessions'
import { DELETED_NAME, requireExistingUser } from './users'
import { warnUser } from './warnings'

/** Records per batch. Other requests are answered between the batches. */
const BATCH_SIZE = 50

const deletionKey = (token: string): string => `account ended ${sha256(token)}`

/** Id of the account that was deleted with this token, or 0. After a lost reply, the app repeats the request. */
export const accountDeletedBy = ({ db }: Context, token: string): number =>
  Number(
    db.value<string>('SELECT answer FROM answered WHERE user_id = 0 AND request = ?', deletionKey(token)) ??
      0,
  )

/**
 * Deletes an account, and warns its user. With `keepContent`, its public content and its comments stay under a neutral
 * name. The profile and all sessions are deleted at once, the many other records in batches.
 */
export async function deleteAccount(
  context: Context,
  userId: number,
  keepContent: boolean,
  token?: string,
): Promise<void> {
  const before = requireExistingUser(context.db, userId)
  closeAccount(context, userId, keepContent, token)
  console.log(`Account ${userId} was deleted.`) // to be repeated after a restored backup
  await Promise.all([warnUser(context, before, '注销'), finishDeletion(context, userId)])
}

/** The first step of a deletion. `finishDeletion` must follow. */
export function closeAccount(context: Context, userId: number, keepContent: boolean, token?: string): void {
  const { db, now } = context
  db.transaction(() => {
    if (token) db.insert('answered', { user_id: 0, request: deletionKey(token), answer: userId, at: now() })
    db.insert('departures', { user_id: userId, keeps_content: keepContent })
    endSessions(context, userId)
    rememberNumber(context, userId, keepContent)
    rememberSeller(context, userId)
    for (const table of ['answered', 'applications']) db.run(`DELETE FROM ${table} WHERE user_id = ?`, userId)
    db.run(
      `UPDATE users SET nickname = ?, deleted_at = ?, phone = NULL, password = NULL, bound_email = NULL, email = NULL,
         username = NULL, avatar = NULL, cover = NULL, bio = NULL, gender = 0, birthday = NULL, province = NULL,
         city = NULL, profession = NULL, industry = NULL, company = NULL, trail_cover = NULL, lat = NULL, lng = NULL,
         located_at = NULL, seen_at = NULL, tags = '[]', hidden = '[]', settings = '{}', card = '{}', suspended = NULL
       WHERE id = ?`, // `suspended_at` stays: what was called off then can still be refunded
      DELETED_NAME,
      now(),
      userId,
    )
    callOffSales(context, userId, 'sellerGone')
    notifyBuyerGone(context, userId)
  })
}

/** Background job: completes interrupted deletions. */
export async function finishDeletions(context: Context): Promise<void> {
  for (const userId of context.db.column('SELECT user_id FROM departures'))
    await finishDeletion(context, userId)
}

/** Deletes the remaining records of an account. Idempotent, so an interrupted run can be repeated. */
export async function finishDeletion(context: Context, userId: number): Promise<void> {
  const { db } = context
  const keepsContent = db.value('SELECT keeps_content FROM departures WHERE user_id = ?', userId)
  if (keepsContent === undefined) return

  for (let last: number | undefined = 0; last !== undefined; last = giveUpTickets(context, userId, last))
    await setImmediate()
  while (removeSomeMarks(context, userId)) await setImmediate()
  db.run('DELETE FROM edits WHERE user_id = ?', userId)
  for (const [table, rule] of OWN_ROWS)
    while (
      db.run(`DELETE FROM ${table} WHERE id IN (SELECT id FROM ${table} WHERE ${rule} LIMIT ${BATCH_SIZE})`, {
        userId,
      })
    )
      await setImmediate()

  const ownIds = (table: string): number[] => db.column(`SELECT id FROM ${table} WHERE user_id = ?`, userId)
  await inBatches(ownIds('content'), (ids) => removeAccountContent(context, ids, keepsContent === 1))
  if (!keepsContent) await inBatches(ownIds('comments'), (ids) => removeComments(context, ids))
  await inBatches(db.column(JOINED_GROUPS, userId), (ids) =>
    (JSON.parse(ids) as number[]).forEach((id) => endMembership(context, userId, id)),
  )
  redactFounder(context, userId)
  db.run('UPDATE orders SET buyer_gone = 1 WHERE buyer_id = ?', userId)
  while (redactBuyers(context)) await setImmediate()

  await inBatches(db.column<string>('SELECT key FROM files WHERE user_id = ?', userId), (keys) =>
    removeUnusedFiles(context, userId, JSON.parse(keys) as string[]),
  )
  db.run('DELETE FROM departures WHERE user_id = ?', userId)
}

/** Notices to others about the user's business card, which contain the user's name. */
const CARD_NOTICES = `actor_id = :userId AND type = ${NOTICE.system} AND link GLOB '/pages/messages/*'
  AND user_id IN (SELECT to_id FROM cards WHERE from_id = :userId UNION SELECT from_id FROM cards WHERE to_id = :userId)`

/** Rows that are deleted with the account: table and condition. */
const OWN_ROWS = [
  ['notices', 'user_id = :userId'],
  ['notices', CARD_NOTICES], // found through `cards`, so deleted before them
  ['searches', 'user_id = :userId'],
  ['events', 'user_id = :userId'],
  ['stickers', 'user_id = :userId'],
  ['cards', 'from_id = :userId'],
  ['cards', 'to_id = :userId'],
  ['saves', 'user_id = :userId'],
]

const JOINED_GROUPS = `SELECT c.id FROM chats c JOIN members m ON m.chat_id = c.id
  WHERE c.kind = 'group' AND m.user_id = ? AND m.left_at IS NULL`

/**
 * Deletes a batch of the user's marks and followers. Returns whether there were any. Followed users lose a fan in
 * their statistics. Those who have blocked the user keep the block.
 */
function removeSomeMarks(context: Context, userId: number): boolean {
  const { db } = context
  return db.transaction(() => {
    const marks = db.all<{ kind: string; target_id: number }>(
      `DELETE FROM marks WHERE id IN (SELECT id FROM marks WHERE user_id = :userId
         UNION ALL SELECT id FROM marks WHERE kind = 'follow' AND target_id = :userId LIMIT ${BATCH_SIZE})
       RETURNING kind, target_id`,
      { userId },
    )
    for (const { kind, target_id } of marks)
      if (kind === 'follow') addEvent(context, { kind: 'unfollow', owner_id: target_id })
    return marks.length > 0
  })
}

/** Sends no notices, since guests and buyers already know that the account is deleted. */
function removeAccountContent(context: Context, ids: string, keepPublic: boolean): Promise<void> {
  context.db.run(
    `UPDATE content SET deleted_at = :now WHERE id IN (SELECT value FROM json_each(:ids)) AND deleted_at IS NULL
     ${keepPublic ? 'AND public = 0' : ''}`,
    { ids, now: context.now() },
  )
  return removeLeftovers(context, 'content', JSON.parse(ids) as number[])
}

/** Also deletes the replies to the comments. */
function removeComments(context: Context, ids: string): Promise<void> {
  const deleted = context.db.column(
    `UPDATE comments SET deleted_at = :now WHERE deleted_at IS NULL AND id IN (
       SELECT value FROM json_each(:ids)
       UNION SELECT a.id FROM json_each(:ids) i CROSS JOIN comments c ON c.id = i.value CROSS JOIN comments a
         ON a.content_id = c.content_id AND a.kind = 'comment' AND a.parent_id = c.id) RETURNING id`,
    { ids, now: context.now() },
  )
  return removeLeftovers(context, 'comment', [...(JSON.parse(ids) as number[]), ...deleted])
}
