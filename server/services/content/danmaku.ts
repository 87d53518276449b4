/*
 * Lists and adds the danmaku of a video, which share the `comments` table with ordinary comments
 * and differ by their kind `danmu`. Reading and writing both depend on access to the video, and
 * writing also on its comment right.
 */
import type { Context } from '../../context'
import { fitReplySize } from '../../http/paging'
import { fail } from '../../http/reply'
import { isRead, requireCommentRight } from './comments'
import { canSee, visibleContent } from './content'
import { KIND } from './kinds'

/** Maximum number of danmaku for a video. More would find no room on the screen. */
const MAX_DANMAKU = 1000

interface Danmaku {
  content: string
  time: number
}

/** The newest danmaku of a video in playing order. */
export function listDanmaku(context: Context, me: number, contentId: number): Danmaku[] {
  if (!canSee(context, me, contentId)) return []

  const rows = context.db.all<Danmaku>(
    `SELECT c.body AS content, c.second AS time FROM comments c
     WHERE c.content_id = :contentId AND c.kind = 'danmu' AND c.parent_id = 0 AND c.deleted_at IS NULL AND c.hidden = 0
       AND ${isRead('c')}
     ORDER BY c.created_at DESC LIMIT :limit`,
    { contentId, me, limit: MAX_DANMAKU },
  )
  // The size limit is applied while the newest come first; sorting by playing time has to wait
  // until after it.
  return fitReplySize(rows).sort((one, other) => one.time - other.time)
}

export function addDanmaku(
  context: Context,
  me: number,
  contentId: number,
  { content, time }: Danmaku,
): void {
  const { db, now } = context
  const video = visibleContent(context, me, contentId)
  if (video.kind !== KIND.video) fail(400, '参数错误')
  requireCommentRight(context, me, video)

  // `parent_id` and `hidden` are left to the column defaults, and `listDanmaku` only finds rows in
  // which both are 0.
  db.insert('comments', {
    kind: 'danmu',
    content_id: video.id,
    user_id: me,
    body: content,
    second: time,
    created_at: now(),
  })
}
