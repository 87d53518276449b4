/*
 * Turns an entry's stored reviews into one page of list items plus summary figures. Two queries
 * share one visibility condition and the same bound values, so totals and rows cover the same
 * reviews. The chosen filter narrows only the rows, while the summary ignores it.
 */
import type { Context } from '../../context'
import { mediaUrl, mediaUrls } from '../../http/media'
import { type Paging, selectPage } from '../../http/paging'
import { timeText } from '../../time'
import { isRead } from './comments'
import { canSee } from './content'

/** The newest reviews, as shown on detail pages. */
export const FIRST_REVIEWS = { page: 1, size: 2, offset: 0 }

interface ReviewRow {
  id: number
  user_id: number
  nickname: string
  avatar: string | null
  score: number
  body: string
  imgs: string
  created_at: number
  city: string | null
}

/**
 * Names become column aliases and rules become SQL text, so both must stay constants. A review
 * with score 4 and images counts under both "img" and "recommend".
 */
const FILTERS = new Map([
  ['img', "r.imgs <> ''"],
  ['recommend', 'r.score >= 4'],
  ['yiban', 'r.score = 3'],
  ['not', 'r.score <= 2'],
])

/** SQL condition: reviews of ":contentId" that ":me" reads. Sellers read all reviews of what they offer. */
const VISIBLE_REVIEWS = `r.content_id = :contentId AND r.kind = 'review' AND r.deleted_at IS NULL AND r.hidden = 0
  AND (${isRead('r')} OR :me = (SELECT user_id FROM content WHERE id = :contentId))`

/** A page of reviews, newest first, with the average of all reviews and the number for each filter. */
export function listReviews(context: Context, me: number, contentId: number, filter: string, paging: Paging) {
  const { db } = context
  // For an entry that the user can't see, id 0 leads to an empty result instead of an error.
  const values = { contentId: canSee(context, me, contentId) ? contentId : 0, me }
  const counts = [...FILTERS].map(([name, rule]) => `count(*) FILTER (WHERE ${rule}) AS "${name}"`)
  // An aggregate without GROUP BY yields one row even when nothing matches; the average is then
  // null.
  const all = db.get<{ average: number | null } & Record<string, number>>(
    `SELECT avg(r.score) AS average, ${counts.join()} FROM comments r WHERE ${VISIBLE_REVIEWS}`,
    values,
  )!
  // An unknown filter selects all reviews. The id settles equal times, which keeps pages
  // consistent.
  const page = selectPage(
    db,
    `SELECT r.*, u.nickname, u.avatar FROM comments r JOIN users u ON u.id = r.user_id
     WHERE ${VISIBLE_REVIEWS} AND ${FILTERS.get(filter) ?? 'TRUE'} ORDER BY r.created_at DESC, r.id DESC`,
    values,
    paging,
    reviewItem,
  )
  // Rounds to one decimal: scores 5, 4 and 4 average 4.333, which gives 43 / 10 = 4.3.
  return {
    ...page,
    avgScore: Math.round((all.average ?? 0) * 10) / 10,
    imgCount: all.img,
    recommendCount: all.recommend,
    yibanCount: all.yiban,
    notCount: all.not,
  }
}

const reviewItem = (review: ReviewRow) => ({
  reviewid: review.id,
  addname: review.nickname,
  addcode: review.user_id,
  avatar: mediaUrl(review.avatar),
  score: review.score,
  content: review.body,
  imgs: mediaUrls(review.imgs),
  addtime: timeText(review.created_at),
  addr: review.city ?? '',
})
