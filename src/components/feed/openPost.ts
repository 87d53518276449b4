import { ContentType } from '@/api/records'
import type { PagePath } from '@/platform/navigation'
import type { FeedCard } from './feedItems'
import { type KnownPost, rememberPost } from './knownPosts'
import { isOpeningPage, openPage } from '@/utils/page/open'
import { prefetchPostDetail, videoDetailUrl } from '@/utils/videoRoute'

const PICTURE_POST_PAGE: PagePath = '/pages/info/info'
const PAGES: Record<number, PagePath> = {
  [ContentType.question]: '/pages/info/wenda',
  [ContentType.exhibition]: '/pages/info/zhan',
}

/** Opens a post in the page of its kind, which begins with what the tapped card shows. */
export function openPost(
  card: KnownPost & { typeid: number },
  page: PagePath = PAGES[card.typeid] ?? PICTURE_POST_PAGE,
): void {
  if (isOpeningPage()) return

  rememberPost(card)
  void openPage(`${page}?id=${card.id}`)
}

/**
 * Opens the player on one of the videos among `cards`. `feed` names the list that it goes on with; without
 * it, recommended videos follow.
 */
export function openVideo({ id, img }: FeedCard, cards: FeedCard[], feed?: string): void {
  void prefetchPostDetail(id)
  const videos = cards.filter((card) => card.isVideo)
  const feedIndex = videos.findIndex((card) => String(card.id) === String(id))
  const place = feedIndex < 0 ? {} : { feedIndex }
  void openPage(videoDetailUrl({ id, feed, ...place, cover: img }))
}
