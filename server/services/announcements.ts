import { setTimeout as delay } from 'node:timers/promises'
import { DAY_MS } from '#shared/durations'
import { NOTICE } from '#shared/messages'
import type { Context } from '../context'
import { addNotice } from './notices'

/** At most 1,000 users a second, since the running server also tells their open apps. */
const BATCH_SIZE = 100
const PAUSE_MS = 100

type Announcer = Pick<Context, 'db' | 'now' | 'pushFrame'>

const noticeOf = (content: string) => ({ type: NOTICE.system, title: '平台公告', content }) as const

/** SQL condition: the user "u" hasn't got this announcement within a day. */
const MISSING = `u.deleted_at IS NULL AND NOT EXISTS(
  SELECT 1 FROM notices WHERE user_id = u.id AND type = :type AND title = :title AND content = :content
    AND created_at > :since)`

export const countRecipients = ({ db, now }: Announcer, content: string): number =>
  db.value(`SELECT count(*) FROM users u WHERE ${MISSING}`, { ...noticeOf(content), since: now() - DAY_MS })!

/**
 * Sends an announcement to all users, also to those who have turned off system notices. Users who got it within a day
 * don't get it again, so an interrupted command can be repeated.
 */
export async function announce(context: Announcer, content: string): Promise<void> {
  const { db } = context
  const notice = noticeOf(content)
  const usersAfter = `SELECT id FROM users u WHERE id > :last AND ${MISSING} ORDER BY id LIMIT ${BATCH_SIZE}`
  const since = context.now() - DAY_MS
  for (let last = 0; ;) {
    const ids = db.column(usersAfter, { last, since, ...notice })
    if (!ids.length) return
    db.transaction(() => {
      for (const user_id of ids) addNotice(context, { ...notice, user_id }, { isEssential: true })
    })
    last = ids.at(-1)!
    await delay(PAUSE_MS)
  }
}
