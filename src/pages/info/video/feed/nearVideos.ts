import type { PlayerPage } from '../playerMixin'

const PRELOAD_COUNT = 5

/** Loads the details of the next video, and the video itself if there is a standby player. */
export async function prewarmNext(page: PlayerPage): Promise<void> {
  const id = page.lordId
  if (!(await page.ensureNextVideo())) return

  page.ensureVideoFeedAhead()
  const next = await page.getVideoDetail(page.videoFeed[page.videoFeedIndex + 1]!).catch(() => null)
  if (next?.videoUrl && id === page.lordId && !page.videoPageClosed)
    page.prewarmStandbySlot(page.sourceOf(next))
}

/** Queues the next videos and the previous one for preloading. */
export async function preloadNear(page: PlayerPage): Promise<void> {
  if (page.isHidden) return

  await page.ensureVideoFeedSeeked()
  if (page.videosAhead() < PRELOAD_COUNT) await page.loadVideoFeedPage()
  if (page.isHidden) return

  const { videoFeed: feed, videoFeedIndex: index } = page
  const ids = [...feed.slice(index + 1, index + 1 + PRELOAD_COUNT), ...feed.slice(0, index).slice(-1)]
  page._preloader.setQueue(
    ids,
    page.videoSlots.map(({ lordId }) => lordId),
  )
}
