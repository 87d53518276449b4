import { ContentType } from '@/api/records'
import type { PagePath } from '@/platform/navigation'
import type { FeedCard } from './feedItems'
import { type PostPlaceholder, setPostPlaceholder } from './postPlaceholder'
import { setPlaylist, type FeedSeed } from './playlist'
import { isOpeningPage, openPage } from '@/utils/page/open'
import { prefetchPostDetail, videoDetailUrl } from './videoRoute'

const PICTURE_POST_PAGE: PagePath = '/pages/info/info'
const PAGE_BY_TYPE: Record<number, PagePath> = {
  [ContentType.question]: '/pages/info/wenda',
  [ContentType.exhibition]: '/pages/info/zhan',
}

/** Opens a post on the page for its type, which shows the card's data until the post has loaded. */
export function openPost(
  card: PostPlaceholder & { typeid: number },
  page: PagePath = PAGE_BY_TYPE[card.typeid] ?? PICTURE_POST_PAGE,
): void {
  if (isOpeningPage()) return

  setPostPlaceholder(card)
  void openPage(`${page}?id=${card.id}`)
}

/** A list with infinite scroll that contains videos. */
interface CardList {
  cards: FeedCard[]
  /** Next page to load. */
  page: number
  hasMore: boolean
  order?: FeedSeed
}

/**
 * Opens the player, where the user can swipe through the videos of `list`, or else through recommended ones.
 * `feed` is "video" for the list of the video tab.
 */
export function openVideo(card: FeedCard, list?: CardList, feed?: 'video'): void {
  if (isOpeningPage()) return

  const id = String(card.id)
  const ids = (list?.cards ?? []).filter(({ isVideo }) => isVideo).map((video) => String(video.id))
  setPostPlaceholder(card)
  setPlaylist(list ? { order: {}, ...list, ids } : null)
  void prefetchPostDetail(id)
  const feedIndex = ids.includes(id) ? ids.indexOf(id) : undefined
  void openPage(videoDetailUrl({ id, feed, feedIndex, cover: card.img }))
}
