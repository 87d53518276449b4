import { setImmediate } from 'node:timers/promises'
import { NOTICE, type NoticeType } from '#shared/messages'
import type { Context } from '../context'

/** The switch of the receiver's settings that turns a type off. */
const SETTING_OF_TYPE: Partial<Record<NoticeType, string>> = {
  [NOTICE.comment]: 'interactionNotify',
  [NOTICE.collect]: 'interactionNotify',
  [NOTICE.like]: 'interactionNotify',
  [NOTICE.at]: 'interactionNotify',
  [NOTICE.system]: 'systemNotify',
  [NOTICE.activity]: 'systemNotify',
}

export interface NewNotice {
  /** Who is told. */
  user_id: number
  type: NoticeType
  /** Whose deed it was. */
  actor_id?: number
  /** The comment that was answered. */
  comment_id?: number
  /** The comment that is told here; the notice goes with it. */
  told_id?: number
  content?: string
  /** The text that was answered. */
  quote?: string
  /** A page of the app. */
  link?: string
  img?: string
}

/**
 * Tells a user something, unless it was their own deed or they do not want to hear of it. Who has turned all reminders
 * off finds it in the lists, but no count and no phone speaks of it. Set `isEssential` where money or a right depends on the
 * notice, such as a refund: the user gets it even with "系统消息" turned off.
 */
export function addNotice(
  { db, now, pushFrame }: Pick<Context, 'db' | 'now' | 'pushFrame'>,
  notice: NewNotice,
  { isEssential = false } = {},
): void {
  const { user_id, type, actor_id = null, link = null } = notice
  const stored = db.value<string>('SELECT settings FROM users WHERE id = ? AND deleted_at IS NULL', user_id)
  if (stored === undefined || user_id === actor_id) return // nobody is left to read it, or it is no news
  const settings = JSON.parse(stored)
  if (!isEssential && settings[SETTING_OF_TYPE[type] ?? ''] === false) return

  // Who likes, unlikes and likes again is announced once.
  const isAnnouncedOnce = type === NOTICE.follow || type === NOTICE.collect || type === NOTICE.like
  const sameNotice = 'SELECT 1 FROM notices WHERE user_id = ? AND type = ? AND actor_id IS ? AND link IS ?'
  if (isAnnouncedOnce && db.value(sameNotice, user_id, type, actor_id, link)) return

  const isQuiet = settings.notifyEnabled === false
  db.insert('notices', { ...notice, created_at: now(), read_at: isQuiet ? now() : null })
  if (!isQuiet) pushFrame(user_id, { type: 'unread' })
}

/** Who has waited for a reviewer's answer hears it even if he wants no other news, and an open page shows it. */
export function notifyReviewed(
  context: Pick<Context, 'db' | 'now' | 'pushFrame'>,
  answer: Omit<NewNotice, 'type'>,
): void {
  addNotice(context, { ...answer, type: NOTICE.system }, { isEssential: true })
  context.pushFrame(answer.user_id, { type: 'review' })
}

/** So many are told at a time, between the requests of others. */
const BATCH_SIZE = 50

/**
 * Tells the two sides of many orders or bookings what they are owed to know: the first at once, the rest within moments.
 * Call it last in a transaction, since it can't be taken back.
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

/** The unread notices by kind, and all together. */
export function unreadNotices({ db }: Context, userId: number) {
  const rows = db.all<{ type: number; count: number }>(
    'SELECT type, count(*) AS count FROM notices WHERE user_id = ? AND read_at IS NULL GROUP BY type',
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
