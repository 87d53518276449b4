import { htmlToLine } from '#shared/htmlText'
import { NOTICE } from '#shared/messages'
import type { Context } from '../context'
import { fail } from '../http/reply'
import { endSessions } from './accounts/sessions'
import { reopenTickets, restTickets } from './orders/restingTickets'
import { type CommentRow, removeComment } from './content/comments'
import type { ContentRow } from './content/content'
import { removeContent } from './content/removal'
import { addNotice } from './notices'
import { callOffSales, resumeSales } from './orders/calledOffEvents'

export const DEFAULT_REASON = '违反用户协议'

const MAX_QUOTE_CHARS = 20

/** Content that the operator can remove. If it was booked, its pictures are left after its author has deleted it. */
export const removableContent = ({ db }: Pick<Context, 'db'>, id: number): ContentRow =>
  db.get<ContentRow>("SELECT * FROM content WHERE id = ? AND (deleted_at IS NULL OR imgs <> '')", id) ??
  fail(404, `there is no content ${id}`)

/** Moderation: deletes content as its author would, and sends them the reason. */
export async function takeDownContent(context: Context, id: number, reason = DEFAULT_REASON): Promise<void> {
  const content = removableContent(context, id)
  notifyAuthor(
    context,
    content.user_id,
    `你发布的${quote(content.title || htmlToLine(content.body))}已被移除：${reason}`,
  )
  // Pictures of booked content would survive its deletion. If the author has already deleted it, writing
  // `deleted_at` makes a trigger repeat the cleanup.
  context.db.run("UPDATE content SET imgs = '', deleted_at = deleted_at WHERE id = ?", id)
  await removeContent(context, content.user_id, [id])
}

/** Deletes a comment with its replies, or a review or danmaku comment. */
export async function takeDownComment(context: Context, id: number, reason = DEFAULT_REASON): Promise<void> {
  const comment =
    context.db.get<CommentRow>('SELECT * FROM comments WHERE id = ? AND deleted_at IS NULL', id) ??
    fail(404, `there is no comment ${id}`)
  notifyAuthor(context, comment.user_id, `你的评论${quote(comment.body)}已被移除：${reason}`)
  await removeComment(context, comment)
}

export function commentsBelow({ db }: Pick<Context, 'db'>, contentId: number) {
  if (!db.value('SELECT 1 FROM content WHERE id = ? AND deleted_at IS NULL', contentId))
    fail(404, `there is no content ${contentId}`)
  return db.all<{ id: number; by: string; userId: number; words: string }>(
    `SELECT c.id, u.nickname AS by, c.user_id AS userId, c.body AS words FROM comments c JOIN users u ON u.id = c.user_id
     WHERE c.content_id = ? AND c.deleted_at IS NULL ORDER BY c.id DESC`,
    contentId,
  )
}

/**
 * Suspends an account: ends all its sessions and blocks new logins. All that it has published is hidden, and the places
 * that it has taken at others' activities are free again.
 */
export function suspendUser(context: Context, userId: number, reason = DEFAULT_REASON): void {
  const { db } = context
  db.transaction(() => {
    const isNew = db.value('SELECT suspended IS NULL FROM users WHERE id = ?', userId) === 1
    const suspend =
      'UPDATE users SET suspended = ?, suspended_at = ifnull(suspended_at, ?) WHERE id = ? AND deleted_at IS NULL'
    if (!db.run(suspend, reason, context.now(), userId)) fail(404, `there is no user ${userId}`)
    endSessions(context, userId)
    if (isNew) callOffSales(context, userId, 'suspended')
  })
  restTickets(context, userId)
}

export function restoreUser(context: Context, userId: number): void {
  const { db } = context
  db.transaction(() => {
    const suspendedAt =
      db.value('SELECT suspended_at FROM users WHERE id = ? AND suspended IS NOT NULL', userId) ??
      fail(404, `no user ${userId} is suspended`)
    db.run('UPDATE users SET suspended = NULL, suspended_at = NULL WHERE id = ?', userId)
    resumeSales(context, userId, suspendedAt)
    reopenTickets(context, userId, { suspendedAt })
  })
}

/** Also sent with system notices turned off, since the author may want to object. */
const notifyAuthor = (context: Context, user_id: number, content: string): void =>
  addNotice(context, { user_id, type: NOTICE.system, title: '违规处理', content }, { isEssential: true })

function quote(text: string): string {
  const characters = [...text]
  if (!characters.length) return '图片'
  return `“${characters.slice(0, MAX_QUOTE_CHARS).join('')}${characters.length > MAX_QUOTE_CHARS ? '…' : ''}”`
}
