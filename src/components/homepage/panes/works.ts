/*
 * Turns pages of posts into cards for the author's homepage. `loadWorks` filters a page after it
 * arrives, so no rows may remain although more pages follow; it then requests the next one itself.
 * `sortWorks` orders only the cards it is given.
 */
import type { Page, Post } from '@/api/records'
import { type FeedCard, feedCard } from '@/components/feed/feedItems'
import type { ListPage } from '@/components/list/pagedListMixin'
import type { ApiResponse } from '@/utils/request'
import { parseMoment } from '#shared/date'

/** A post on the homepage of its author. */
export interface WorkCard extends FeedCard {
  isPinned: boolean
  addtime: string
}

const MAX_REQUESTS = 3

const workCard = (post: Post): WorkCard => ({
  ...feedCard(post),
  isPinned: Boolean(Number(post.istop)),
  addtime: post.addtime ?? '',
})

/** Skips pages that only contain excluded types, with at most `MAX_REQUESTS` requests. */
export async function loadWorks(
  fetchPage: (page: number) => Promise<ApiResponse<Page<Post>>>,
  page: number,
  excludedTypes: number[],
  requests = MAX_REQUESTS,
): Promise<ListPage<WorkCard> | null> {
  const { code, data } = await fetchPage(page)
  // A failure at any step makes the whole result null, unlike an empty list, which returns `rows:
  // []`.
  if (code !== 0 || !data) return null

  const rows = (data.list ?? []).filter((post) => !excludedTypes.includes(post.typeid)).map(workCard)
  // The page number in the reply takes precedence over the requested one. `Number` keeps a text
  // such as "2" from becoming "21".
  const nextPage = Number(data.page ?? page) + 1
  if (!rows.length && data.hasMore && requests > 1)
    return loadWorks(fetchPage, nextPage, excludedTypes, requests - 1)
  return { rows, hasMore: Boolean(data.hasMore), nextPage }
}

/** Pinned works first, then the newest. */
export const sortWorks = (works: WorkCard[]): WorkCard[] => {
  // An invalid time gives NaN, which would break the comparison; as 0 it sorts behind later times.
  const time = ({ addtime }: WorkCard): number => parseMoment(addtime).getTime() || 0
  return [...works].sort(
    (one, other) => Number(other.isPinned) - Number(one.isPinned) || time(other) - time(one),
  )
}
