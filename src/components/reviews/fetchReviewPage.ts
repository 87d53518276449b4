/*
 * Fetches one page of reviews for an exhibition, group tour or visa service and brings the reply
 * into one shape. `fetchReviewPage` checks the input and translates the filter; `readReviewPage`
 * then fills gaps and works out whether more pages follow.
 */
import { exhibitionApi } from '@/api/exhibition'
import { groupApi } from '@/api/groupTours'
import type { Id, Review, ReviewFilter, ReviewPage } from '@/api/records'
import { visaApi } from '@/api/visa'

export type ReviewKind = 'exhibition' | 'group' | 'visa'
export type ReviewFilterKey = 'all' | 'image' | 'good' | 'normal' | 'bad'
export type ReviewCounts = Record<Exclude<ReviewFilterKey, 'all'>, number>

export interface ReviewPageResult {
  list: Review[]
  total: number
  /** "" if the server sends none. */
  avgScore: number | string
  /** Null if the server sends none. */
  counts: ReviewCounts | null
  hasMore: boolean
}

export const EMPTY_REVIEW_COUNTS: Readonly<ReviewCounts> = { image: 0, good: 0, normal: 0, bad: 0 }

const REVIEW_SOURCES = { exhibition: exhibitionApi, group: groupApi, visa: visaApi }

const REVIEW_FILTER_VALUES: Record<ReviewFilterKey, ReviewFilter> = {
  all: 'all',
  image: 'img',
  good: 'recommend',
  normal: 'yiban',
  bad: 'not',
}

const PAGE_SIZE = 10
const MAX_PAGE_SIZE = 20

export async function fetchReviewPage(
  kind: ReviewKind,
  id: Id,
  options: { page?: number; pageSize?: number; filter?: ReviewFilterKey } = {},
): Promise<ReviewPageResult> {
  const source = REVIEW_SOURCES[kind]
  if (!source) throw new Error(`[review] 未知的评价类型: ${kind}`)
  // Rejects null, undefined and "", but lets the id 0 through.
  if ((id ?? '') === '') throw new Error('[review] 缺少内容 id')

  const page = options.page || 1
  // The offset below must use this capped size: page 3 with a requested size of 50 starts at 2 *
  // 20 = 40.
  const pageSize = Math.min(options.pageSize || PAGE_SIZE, MAX_PAGE_SIZE)
  const filter = REVIEW_FILTER_VALUES[options.filter ?? 'all'] ?? 'all'
  const reply = await source.getReviews(id, { page, pageSize, filter })
  return readReviewPage(reply.data ?? reply, (page - 1) * pageSize)
}

function readReviewPage(data: Partial<ReviewPage>, offset: number): ReviewPageResult {
  const list = Array.isArray(data.list) ? data.list : []
  const total = Number(data.total) || 0
  const { imgCount, recommendCount, yibanCount, notCount } = data
  // The order must match the names destructured on the next line.
  const counts = [imgCount, recommendCount, yibanCount, notCount]
  const [image, good, normal, bad] = counts.map((count) => Number(count) || 0)
  // A missing or zero `total` counts as unknown, so `hasMore` is then true. With offset 10, 5
  // reviews and a total of 15, it is false.
  return {
    list,
    total,
    avgScore: data.avgScore ?? '',
    counts: counts.some((count) => count !== undefined) ? { image, good, normal, bad } : null,
    hasMore: !total || offset + list.length < total,
  }
}
