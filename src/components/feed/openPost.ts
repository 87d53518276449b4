import { ContentType } from '@/api/records'
import type { PagePath } from '@/platform/navigation'
import type { FeedCard } from './feedItems'
import { type PostPlaceholder, setPostPlaceholder } from './postPlaceholder'
import { setPlaylist, type PlaylistOrder } from './playlist'
import { isOpeningPage, openPage } from '@/utils/page/open'
import { prefetchPostDetail, videoDetailUrl } from './videoRoute'

const PICTURE_POST_PAGE: PagePath = '/pages/info/info'
const PAGES: Record<number, PagePath> = {
  [ContentType.question]: '/pages/info/wenda',
  [ContentType.exhibition]: '/pages/info/zhan',
}

/** Opens a post in the page of its kind, which begins with what the tapped card shows. */
export function openPost(
  card: PostPlaceholder & { typeid: number },
  page: PagePath = PAGES[card.typeid] ?? PICTURE_POST_PAGE,
): void {
  if (isOpeningPage()) return

  setPostPlaceholder(card)
  void openPage(`${page}?id=${card.id}`)
}

/** A list of cards that grows page by page, with the videos among them. */
interface CardList {
  cards: FeedCard[]
  /** What it will ask for next. */
  page: number
  hasMore: boolean
  order?: PlaylistOrder
}

/**
 * Opens the player. It goes on with the other videos of the `list`, which is the tab of videos for `feed` "video";
 * without a list, recommended videos follow.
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
