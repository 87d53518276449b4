/*
 * Builds the comment section of a post as `me` may read it: pages of top-level comments with their
 * newest answers, the answers before those, and the totals. Rows are read newest first, so that
 * each SQL limit cuts off the oldest ones, and answers are reversed into reading order only at the
 * end. The totals for the post come from counters in its `content` row, corrected for blocked
 * users, while the total for each comment comes from its answers.
 */
import type { Context } from '../../context'
import { mediaUrl, mediaUrls } from '../../http/media'
import { bytesOf, fitReplySize, shareReplySize, MAX_LIST_BYTES, type Paging } from '../../http/paging'
import { timeText } from '../../time'
import { BLOCKED } from '../accounts/anonymity'
import { type CommentRow, isRead, SHOWN_COMMENT } from './comments'
import { canSee } from './content'

interface ListedRow extends CommentRow {
  nickname: string
  avatar: string | null
  answered: string | null
  liked: number
}

const VISIBLE_COMMENTS = `c.content_id = :contentId AND ${SHOWN_COMMENT} AND ${isRead('c')}`

/**
 * Queries built on this must bind `:me` and `:contentId`, since `isRead` needs both. `answered` is
 * NULL for a direct answer to the top-level comment, and also if the answered one is deleted,
 * hidden or not read by `me`, which keeps that author's name out of the reply.
 */
const SELECT_COMMENTS = `SELECT c.*, u.nickname, u.avatar,
  (SELECT a.nickname FROM comments r JOIN users a ON a.id = r.user_id
    WHERE r.id = c.reply_to AND r.deleted_at IS NULL AND r.hidden = 0 AND ${isRead('r')}) AS answered,
  EXISTS(SELECT 1 FROM marks WHERE kind = 'clike' AND target_id = c.id AND user_id = :me) AS liked
  FROM comments c JOIN users u ON u.id = c.user_id`

/** Maximum number of answers listed below one comment: the newest ones. `olderAnswers` lists the others. */
const MAX_ANSWERS = 500
/** Once a page holds this many answers, each further comment gets only `MIN_ANSWERS`. */
const MAX_ANSWERS_PER_PAGE = 600
const MIN_ANSWERS = 10

/**
 * A page of comments, newest first, each with its answers, oldest first. The list begins with the comment `first`, or
 * with the one that it answers.
 */
export function listComments(
  context: Context,
  me: number,
  contentId: number,
  { size, offset }: Paging,
  first = 0,
) {
  const { db } = context
  if (!canSee(context, me, contentId)) return { pinglunlist: [], pingluncount: 0, childcount: 0 }

  // The subquery turns the id of an answer into that of its top-level comment. If no readable
  // comment matches, as for `first` = 0, `start` is empty and the page is an ordinary one.
  const start = db.all<ListedRow>(
    `${SELECT_COMMENTS} WHERE ${VISIBLE_COMMENTS} AND c.parent_id = 0
       AND c.id = (SELECT iif(parent_id, parent_id, id) FROM comments WHERE id = :first)`,
    { me, contentId, first },
  )
  // The comment in `start` takes one place on the first page, so later offsets move back by one.
  // With a size of 20, the first page holds it and 19 others, and the page at offset 20 skips just
  // those 19. `first` must therefore stay the same from page to page, or comments are repeated or
  // skipped.
  const others = db.all<ListedRow>(
    `${SELECT_COMMENTS} WHERE ${VISIBLE_COMMENTS} AND c.parent_id = 0 AND c.id <> :startId
     ORDER BY c.created_at DESC, c.id DESC LIMIT :size OFFSET :offset`,
    {
      me,
      contentId,
      startId: start[0]?.id ?? 0,
      size: offset ? size : size - start.length,
      offset: offset && offset - start.length,
    },
  )
  const comments = offset ? others : [...start, ...others]
  const items = comments.map(commentItem)
  const ids = comments.map(({ id }) => id)
  const { newest, total } = answersTo(context, me, contentId, ids)
  // The comments themselves are counted first; their answers share what is left of the reply size.
  // `childcount` can thus be higher than the length of `childlist`.
  const answers = shareReplySize(newest, MAX_LIST_BYTES - bytesOf(items))
  return {
    pinglunlist: items.map((item) => ({
      ...item,
      childlist: (answers.get(item.reviewid) ?? []).reverse(),
      childcount: total.get(item.reviewid) ?? 0,
    })),
    ...countVisible(context, me, contentId),
  }
}

type CommentItem = ReturnType<typeof commentItem>

/** The newest answers to each comment, newest first, and their total. Comments without answers are missing. */
function answersTo({ db }: Context, me: number, contentId: number, ids: number[]) {
  // CROSS JOIN makes SQLite start from the few asked ids. The order by `asked.key` is that of the
  // page, so the upper comments draw on the budget for answers first.
  const answered = db.column(
    `SELECT DISTINCT c.parent_id FROM json_each(:ids) asked CROSS JOIN comments c
     WHERE c.content_id = :contentId AND ${SHOWN_COMMENT} AND c.parent_id = asked.value ORDER BY asked.key`,
    { contentId, ids: JSON.stringify(ids) },
  )
  const answers = { newest: new Map<number, CommentItem[]>(), total: new Map<number, number>() }
  let left = MAX_ANSWERS_PER_PAGE
  for (const parent of answered) {
    // If the first comment fills its 500, `left` falls from 600 to 100, the second gets up to 100,
    // and those after it 10 each. `left` may drop below 0, which `MIN_ANSWERS` absorbs.
    const limit = Math.min(MAX_ANSWERS, Math.max(MIN_ANSWERS, left))
    const newest = db.all<ListedRow>(
      `${SELECT_COMMENTS} WHERE ${VISIBLE_COMMENTS} AND c.parent_id = :parent ORDER BY c.created_at DESC, c.id DESC LIMIT :limit`,
      { me, contentId, parent, limit },
    )
    answers.newest.set(parent, newest.map(commentItem))
    const count = (): number =>
      db.value(`SELECT count(*) FROM comments c WHERE ${VISIBLE_COMMENTS} AND c.parent_id = :parent`, {
        me,
        contentId,
        parent,
      })!
    // A list shorter than its limit is complete, so only a full one costs a count query.
    answers.total.set(parent, newest.length < limit ? newest.length : count())
    left -= newest.length
  }
  return answers
}

/** The answers before the answer `id`, oldest first, for a comment with more than `listComments` lists. */
export function olderAnswers(context: Context, me: number, id: number): { list: CommentItem[] } {
  const { db } = context
  const known = db.get<CommentRow>('SELECT * FROM comments WHERE id = ? AND parent_id > 0', id)
  if (!known || !canSee(context, me, known.content_id)) return { list: [] }

  // The id breaks ties between answers of the same time: before answer 7, answer 5 of that time is
  // listed and answer 9 isn't. `known` may itself be deleted by now and still marks the position.
  const older = db.all<ListedRow>(
    `${SELECT_COMMENTS} WHERE ${VISIBLE_COMMENTS} AND c.parent_id = :parent AND c.created_at <= :at
       AND (c.created_at < :at OR c.id < :id)
     ORDER BY c.created_at DESC, c.id DESC LIMIT ${MAX_ANSWERS}`,
    { me, contentId: known.content_id, parent: known.parent_id, at: known.created_at, id },
  )
  return { list: fitReplySize(older.map(commentItem)).reverse() }
}

/** Number of comments and answers on a post that `me` can see. */
export function commentCount(context: Context, me: number, contentId: number): number {
  const { pingluncount, childcount } = countVisible(context, me, contentId)
  return pingluncount + childcount
}

/** Takes the stored counters and subtracts the comments that `me` doesn't read, and the answers to them, which are few. */
function countVisible({ db }: Context, me: number, contentId: number) {
  // Answers below a left-out comment are subtracted with it, so `NOT IN` keeps those in `left_out`
  // from being subtracted twice. With counters of 10 and 20, a blocked user's comment with 3
  // answers, one of them their own, and their answer in another thread leave 9 comments and 20 - 1
  // - 3 = 16 answers. The content row must exist.
  return db.get<{ pingluncount: number; childcount: number }>(
    `WITH left_out AS MATERIALIZED (SELECT c.id, c.parent_id FROM ${BLOCKED} b
       CROSS JOIN comments c ON c.user_id = b.id AND c.content_id = :contentId WHERE ${SHOWN_COMMENT} AND NOT ${isRead('c')})
     SELECT comments - (SELECT count(*) FROM left_out WHERE parent_id = 0) AS pingluncount,
       answers - (SELECT count(*) FROM left_out WHERE parent_id > 0 AND parent_id NOT IN (SELECT id FROM left_out))
         - (SELECT ifnull(sum((SELECT count(*) FROM comments c
             WHERE c.content_id = :contentId AND c.parent_id = l.id AND ${SHOWN_COMMENT})), 0)
           FROM left_out l WHERE l.parent_id = 0) AS childcount
     FROM content WHERE id = :contentId`,
    { contentId, me },
  )!
}

function commentItem(comment: ListedRow) {
  return {
    reviewid: comment.id,
    addcode: comment.user_id,
    addname: comment.nickname,
    imgurl: mediaUrl(comment.avatar),
    content: comment.body,
    laud: comment.likes,
    dianzan: Boolean(comment.liked),
    adddate: timeText(comment.created_at),
    location: comment.city ?? '',
    imgs: mediaUrls(comment.imgs),
    baid: comment.parent_id,
    toname: comment.answered ?? '',
  }
}
