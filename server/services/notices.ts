import { setImmediate } from 'node:timers/promises'
import { NOTICE, type NoticeType } from '#shared/messages'
import type { Context } from '../context'
import { isSuspendedUser } from './accounts/anonymity'
import type { NoticeTitle } from './noticeTexts'

/** The user setting that turns off a type of notice. */
const SETTING_OF_TYPE: Partial<Record<NoticeType, string>> = {
  [NOTICE.comment]: 'interactionNotify',
  [NOTICE.collect]: 'interactionNotify',
  [NOTICE.like]: 'interactionNotify',
  [NOTICE.at]: 'interactionNotify',
  [NOTICE.system]: 'systemNotify',
  [NOTICE.activity]: 'systemNotify',
}

export interface NewNotice {
  /** The receiver. */
  user_id: number
  type: NoticeType
  /** Heading, in the app's own words: a text by users could pass as a message from the operator. */
  title?: NoticeTitle
  /** The user whose action caused the notice. */
  actor_id?: number
  /** The receiver's comment that was answered. */
  comment_id?: number
  /** The comment that the notice is about; deleting it deletes the notice. */
  told_id?: number
  content?: string
  /** The text that was answered. */
  quote?: string
  link?: string
  img?: string
}

/**
 * Adds a notice, unless the receiver caused it or has turned off its type. With all reminders off, it is
 * stored as read: it appears in the lists, but not in badges. Set `isEssential` if money or a right depends
 * on it, such as a refund: the user then gets it even with "系统消息" turned off.
 */
export function addNotice(
  { db, now, pushFrame }: Pick<Context, 'db' | 'now' | 'pushFrame'>,
  notice: NewNotice,
  { isEssential = false } = {},
): void {
  const { user_id, type, actor_id = null, link = null } = notice
  const stored = db.value<string>('SELECT settings FROM users WHERE id = ? AND deleted_at IS NULL', user_id)
  if (stored === undefined || user_id === actor_id) return // deleted account, or the user's own action
  const settings = JSON.parse(stored)
  if (!isEssential && settings[SETTING_OF_TYPE[type] ?? ''] === false) return

  // Liking, unliking and liking again is announced once.
  const isAnnouncedOnce = type === NOTICE.follow || type === NOTICE.collect || type === NOTICE.like
  const sameNotice = 'SELECT 1 FROM notices WHERE user_id = ? AND type = ? AND actor_id IS ? AND link IS ?'
  if (isAnnouncedOnce && db.value(sameNotice, user_id, type, actor_id, link)) return

  const isQuiet = settings.notifyEnabled === false
  db.insert('notices', { ...notice, created_at: now(), read_at: isQuiet ? now() : null })
  if (!isQuiet) pushFrame(user_id, { type: 'unread' })
}

/** Sends a reviewer's decision, also with system notices turned off, and updates open pages. */
export function notifyReviewed(
  context: Pick<Context, 'db' | 'now' | 'pushFrame'>,
  answer: Omit<NewNotice, 'type'>,
): void {
  addNotice(context, { ...answer, type: NOTICE.system }, { isEssential: true })
  context.pushFrame(answer.user_id, { type: 'review' })
}

const BATCH_SIZE = 50

/**
 * Adds many essential notices: the first batch at once, the rest between other requests. Call it last in a
 * transaction, since later batches can't be rolled back.
 */
export async function addEssentialNotices(
  context: Pick<Context, 'db' | 'now' | 'pushFrame'>,
  notices: NewNotice[],
): Promise<void> {
  try {
    for (const [i, notice] of notices.entries()) {
      if (i && i % BATCH_SIZE === 0) await setImmediate()
      addNotice(context, notice, { isEssential: true })
    }
  } catch (error) {
    console.error('Could not send all notices:', error)
  }
}

/** The page that notices about new card requests open. */
export const CARD_REQUESTS_PAGE = '/pages/messages/tongxunlv_dai'

/**
 * SQL condition: a notice about a like, comment, follow … or card request of a suspended user. Lists and badges leave it
 * out until the user is restored. Notices about orders stay.
 */
export const RESTING_NOTICE = `(${isSuspendedUser('actor_id')}
  AND (type NOT IN(${NOTICE.system}, ${NOTICE.activity}) OR link IS '${CARD_REQUESTS_PAGE}'))`

export function unreadNotices({ db }: Context, userId: number) {
  const rows = db.all<{ type: number; count: number }>(
    `SELECT type, count(*) AS count FROM notices WHERE user_id = ? AND read_at IS NULL AND NOT ${RESTING_NOTICE} GROUP BY type`,
    userId,
  )
  const of = (type: NoticeType) => rows.find((row) => row.type === type)?.count ?? 0
  return {
    follow: of(NOTICE.follow),
    comment: of(NOTICE.comment),
    collect: of(NOTICE.collect),
    like: of(NOTICE.like),
    at: of(NOTICE.at),
    system: of(NOTICE.system),
    activity: of(NOTICE.activity),
    total: rows.reduce((sum, row) => sum + row.count, 0),
  }
}
