import { setTimeout as delay } from 'node:timers/promises'
import { DAY_MS } from '#shared/durations'
import { NOTICE } from '#shared/messages'
import type { Context } from '../context'
import { addNotice } from './notices'

/** At most 1,000 users a second, since the running server also tells their open apps. */
const BATCH_SIZE = 100
const PAUSE_MS = 100

/**
 * Sends an announcement to all users, also to those who have turned off system notices, and returns how many got it.
 * Users who got it within a day don't get it again, so an interrupted command can be repeated.
 */
export async function announce(
  context: Pick<Context, 'db' | 'now' | 'pushFrame'>,
  content: string,
): Promise<number> {
  const { db } = context
  const notice = { type: NOTICE.system, title: '平台公告', content } as const
  const usersAfter = `SELECT id FROM users u WHERE id > :last AND deleted_at IS NULL AND NOT EXISTS(
    SELECT 1 FROM notices WHERE user_id = u.id AND type = :type AND title = :title AND content = :content
      AND created_at > :since)
    ORDER BY id LIMIT ${BATCH_SIZE}`
  const since = context.now() - DAY_MS
  let count = 0
  for (let last = 0; ;) {
    const ids = db.column(usersAfter, { last, since, ...notice })
    if (!ids.length) return count
    db.transaction(() => {
      for (const user_id of ids) addNotice(context, { ...notice, user_id }, { isEssential: true })
    })
    count += ids.length
    last = ids.at(-1)!
    await delay(PAUSE_MS)
  }
}
