import type { Id } from '@/api/records'
import { resolveAvatar } from '@/utils/media/avatar'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { momentText } from '@/utils/text/momentText'
import type { ReviewCounts, ReviewFilterKey } from './fetchReviewPage'

/** A review under the names that exhibitions, tours and visa services use for its parts. */
export interface ProductReview {
  reviewid?: Id
  addname?: string
  name?: string
  avatar?: string
  imgurl?: string
  /** Above 5 it counts to 10. */
  score?: number | string
  content?: string
  text?: string
  /** Addresses, or paths joined by ";" or ",". */
  imgs?: string | string[]
  images?: string | string[]
  addtime?: string
  time?: string
  addr?: string
  addcode?: Id
  userid?: Id
}

/** What a review shows. */
export interface ReviewItem {
  key: Id
  userId?: Id
  name: string
  avatar: string
  stars: number
  text: string
  pictures: string[]
  /** When and where. */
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

/** Up to 5 of a review's score. */
export function starOf(score: unknown): number {
  const value = parseFloat(String(score))
  if (!(value > 0)) return 0
  return value > 5 ? Math.max(1, Math.round(value / 2)) : Math.round(value)
}

/** An average of 10, as "8.6". */
export function scoreText(score: unknown): string {
  const value = parseFloat(String(score))
  if (!(value > 0)) return ''
  return (value > 5 ? value : 2 * value).toFixed(1)
}

/** Up to 5 of an average; any score at all has one. */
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
