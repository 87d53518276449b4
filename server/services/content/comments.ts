import { mentionedNames } from '#shared/mentions'
import { NOTICE, type NoticeType } from '#shared/messages'
import { TEXT_LIMITS } from '#shared/textLimits'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { canSee, type ContentRow, firstPicture, linkToContent, visibleContent } from './content'
import { clearMark, hasMark, hasRight, setMark } from './marks'
import { removeLeftovers } from '../leftovers'
import { addNotice } from '../notices'
import { mentionableAmong } from '../accounts/people'
import { findUser } from '../accounts/users'

export interface NewComment {
  contentId: number
  body: string
  /** File keys joined by ";". */
  imgs: string
  city: string
  /** The top-level comment that this one answers, or 0. */
  parentId: number
  /** The answer below `parentId` that this one replies to, or 0. */
  replyTo: number
  /** Ids of users chosen for a mention. Only fans and friends whose name is still in the text are notified. */
  mentioned: number[]
}

export interface CommentRow {
  id: number
  content_id: number
  user_id: number
  parent_id: number
  reply_to: number | null
  body: string
  imgs: string
  city: string | null
  created_at: number
  likes: number
}

/** SQL condition for the row "c" of `comments`: neither deleted nor hidden, since its author is suspended. */
export const SHOWN_COMMENT = "c.kind = 'comment' AND c.deleted_at IS NULL AND c.hidden = 0"

/**
 * SQL condition: whether ":me" reads the row `comment` of `comments`, which is below ":contentId". Comments by users whom
 * ":me" has blocked are hidden. Those by users who have blocked ":me" are hidden, too, except below the own posts and in
 * threads in which ":me" has written: a block must not hide insults from the person they are about.
 */
export const isRead = (comment: string): string =>
  `(${comment}.user_id NOT IN (SELECT target_id FROM marks WHERE kind = 'block' AND user_id = :me)
    AND (${comment}.user_id NOT IN (SELECT user_id FROM marks WHERE kind = 'block' AND target_id = :me)
      OR :me = (SELECT user_id FROM content WHERE id = ${comment}.content_id)
      OR ${threadOf(comment)} IN (SELECT ${threadOf('own')} FROM comments own
        WHERE own.user_id = :me AND own.content_id = :contentId)))`

/** SQL expression: the top-level comment of a thread. */
const threadOf = (comment: string): string => `iif(${comment}.parent_id, ${comment}.parent_id, ${comment}.id)`

/** Publishes a comment or an answer, and notifies the users concerned. */
export function addComment(context: Context, me: number, comment: NewComment): number {
  const { db, now } = context
  const content = visibleContent(context, me, comment.contentId)
  requireCommentRight(context, me, content)

  const parent = comment.parentId ? findComment(context, comment.parentId, content.id) : undefined
  if (parent?.parent_id) fail(400, '参数错误') // even a reply to an answer belongs to the top-level comment
  const answered = parent && comment.replyTo ? findComment(context, comment.replyTo, content.id) : parent
  if (answered && answered !== parent && answered.parent_id !== parent?.id) fail(400, '参数错误')

  return db.transaction(() => {
    const id = db.insert('comments', {
      kind: 'comment',
      content_id: content.id,
      user_id: me,
      parent_id: parent?.id ?? 0,
      reply_to: answered === parent ? null : answered?.id,
      body: comment.body,
      imgs: comment.imgs,
      city: comment.city || null,
      created_at: now(),
    })
    notifyUsers(context, me, content, { ...comment, id }, answered)
    return id
  })
}

/** Notifies each user once, even if they are answered, mentioned and the author of the content. */
function notifyUsers(
  context: Context,
  me: number,
  content: ContentRow,
  { id, body, mentioned }: NewComment & { id: number },
  answered?: CommentRow,
): void {
  const notified = new Set<number>()
  const notify = (userId: number, type: NoticeType, answer?: CommentRow): void => {
    if (notified.has(userId) || !mayNotify(context, userId, me, content)) return
    notified.add(userId)
    addNotice(context, {
      user_id: userId,
      type,
      actor_id: me,
      comment_id: answer?.id,
      told_id: id,
      content: body || '[图片]',
      quote: answer && (answer.body || '[图片]'),
      link: linkToContent(content),
      img: firstPicture(content),
    })
  }

  if (answered) notify(answered.user_id, NOTICE.comment, answered)
  for (const userId of mentionedIn(context, me, body, mentioned)) notify(userId, NOTICE.at)
  notify(content.user_id, NOTICE.comment)
}

function mentionedIn(context: Context, me: number, body: string, chosen: number[]): number[] {
  const people = context.db.all<{ id: number; nickname: string }>(
    'SELECT u.id, u.nickname FROM json_each(?) chosen JOIN users u ON u.id = chosen.value ORDER BY chosen.key',
    JSON.stringify(chosen),
  )
  const names = mentionedNames(
    body,
    people.map(({ nickname }) => nickname),
  )
  const mentioned = people.filter(({ nickname }) => names.has(nickname)).map(({ id }) => id)
  return mentionableAmong(context, me, mentioned).slice(0, TEXT_LIMITS.comment.mentions)
}

function mayNotify(context: Context, userId: number, from: number, content: ContentRow): boolean {
  return (
    findUser(context.db, userId) !== undefined &&
    canSee(context, userId, content.id) &&
    !hasMark(context, userId, 'block', from)
  )
}

/** Also applies to danmaku. */
export function requireCommentRight(context: Context, me: number, content: ContentRow): void {
  if (!hasRight(context, me, content.user_id, content.who_comment)) fail(460, '无权评论')
}

export function likeComment(context: Context, me: number, id: number, on: boolean): void {
  const { content_id } = findComment(context, id)
  visibleContent(context, me, content_id)
  if (on) setMark(context, me, 'clike', id)
  else clearMark(context, me, 'clike', id)
}

/** Deletes the user's comment with its answers. Idempotent, since the reply may get lost. */
export async function deleteOwnComment(context: Context, me: number, id: number): Promise<void> {
  const comment = context.db.get<CommentRow>("SELECT * FROM comments WHERE id = ? AND kind = 'comment'", id)
  if (!comment) return fail(404, '评论不存在或已删除')
  if (comment.user_id !== me) fail(460, '无权删除该评论')
  await removeComment(context, comment)
}

/** Deletes a comment with its answers, a review or a danmaku comment. */
export async function removeComment(
  context: Context,
  { id, content_id }: Pick<CommentRow, 'id' | 'content_id'>,
): Promise<void> {
  const { db, now } = context
  const removed = db.column(
    `UPDATE comments SET deleted_at = :now
     WHERE content_id = :content_id AND (id = :id OR parent_id = :id) AND deleted_at IS NULL RETURNING id`,
    { id, content_id, now: now() },
  )
  await removeLeftovers(context, 'comment', removed)
}

export const commentExists = ({ db }: Context, id: number): boolean =>
  db.value(`SELECT 1 FROM comments c WHERE c.id = ? AND ${SHOWN_COMMENT}`, id) === 1

function findComment({ db }: Context, id: number, contentId?: number): CommentRow {
  const comment = db.get<CommentRow>(`SELECT * FROM comments c WHERE c.id = ? AND ${SHOWN_COMMENT}`, id)
  if (!comment || (contentId && comment.content_id !== contentId)) return fail(404, '评论不存在或已删除')
  return comment
}
