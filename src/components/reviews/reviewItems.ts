import type { Id } from '@/api/records'
import { resolveAvatar } from '@/utils/media/avatar'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { momentText } from '@/utils/text/momentText'
import type { ReviewCounts, ReviewFilterKey } from './fetchReviewPage'

/** A review from the server. Exhibitions, tours and visa services use different field names. */
export interface ProductReview {
  reviewid?: Id
  addname?: string
  name?: string
  avatar?: string
  imgurl?: string
  /** Scores above 5 are on a scale of 10. */
  score?: number | string
  content?: string
  text?: string
  /** URLs, or paths joined by ";" or ",". */
  imgs?: string | string[]
  images?: string | string[]
  addtime?: string
  time?: string
  addr?: string
  addcode?: Id
  userid?: Id
}

/** A review as components show it. */
export interface ReviewItem {
  key: Id
  userId?: Id
  name: string
  avatar: string
  stars: number
  text: string
  pictures: string[]
  /** Time and place. */
  origin: string
}

export function reviewItem(review: ProductReview, index: number): ReviewItem {
  const { addtime, time, addr, avatar, imgurl } = review
  return {
    key: review.reviewid ?? index,
    userId: review.addcode || review.userid,
    name: review.addname || review.name || '匿名用户',
    avatar: resolveAvatar(avatar, imgurl),
    stars: starOf(review.score),
    text: review.content || review.text || '',
    pictures: picturesOf(review),
    origin: [momentText(addtime || time || ''), addr].filter(Boolean).join(' '),
  }
}

function picturesOf({ imgs, images }: ProductReview): string[] {
  const pictures = imgs?.length ? imgs : (images ?? [])
  if (Array.isArray(pictures)) return pictures
  const paths = pictures.replace(/["'{}[\]]/g, '').split(/[;,]/)
  const named = paths.map((path) => path.trim()).filter((path) => path && path !== 'null')
  return named.map((path) => resolveMediaUrl(path))
}

/** Number of stars (0 to 5) for the score of a review. */
export function starOf(score: unknown): number {
  const value = parseFloat(String(score))
  if (!(value > 0)) return 0
  return value > 5 ? Math.max(1, Math.round(value / 2)) : Math.round(value)
}

/** Average on a scale of 10, such as "8.6". */
export function scoreText(score: unknown): string {
  const value = parseFloat(String(score))
  if (!(value > 0)) return ''
  return (value > 5 ? value : 2 * value).toFixed(1)
}

/** Number of stars for an average: at least one if there is a score. */
export function starCount(score: unknown): number {
  return Number(scoreText(score)) && Math.max(1, starOf(score))
}

export function countText(count: unknown): string {
  const value = parseInt(String(count)) || 0
  return value > 999 ? '1000+' : String(value)
}

export function reviewTabs(counts: ReviewCounts | null): { key: ReviewFilterKey; text: string }[] {
  const counted = (text: string, count?: number): string =>
    count == null ? text : `${text}(${shortCount(count)})`
  return [
    { key: 'all', text: '全部' },
    { key: 'image', text: counted('有图', counts?.image) },
    { key: 'good', text: counted('推荐', counts?.good) },
    { key: 'normal', text: counted('一般', counts?.normal) },
    { key: 'bad', text: '不推荐' },
  ]
}

const shortCount = (count: number): string =>
  count > 9999 ? `${+(count / 10_000).toFixed(1)}w` : `${Math.trunc(count)}`
