import * as dialogs from '@/platform/dialogs'
import { logger } from '@/utils/logger'
import { networkState } from '@/utils/offline/networkState'
import type { PlayerPage } from '../playerMixin'
import { goneText, refusalOf } from './refusals'

/** Next (1) or previous (-1) video. */
export type Direction = 1 | -1

/** Maximum number of deleted or hidden videos that one swipe tries. */
const MAX_REFUSED = 3

/**
 * Switches to the next or previous video, and skips those that the user can't see. While the video loads, a swipe
 * in the other direction cancels the switch.
 */
export async function switchByVideoSwipe(page: PlayerPage, direction: Direction): Promise<void> {
  if (page.videoSwipePending === direction) return
  if (page.videoSwipePending) return void beginVideoSwitch(page)
  if (direction < 0 && page.atFirstVideo) return

  const isLatest = beginVideoSwitch(page)
  page.videoSwipePending = direction
  const refusal = await switchPastRefused(page, direction, isLatest)
  if (!isLatest()) return

  page.videoSwipePending = 0
  if (refusal && !page.isHidden) dialogs.toast(refusal)
}

/** Plays a video that the user has chosen; the feed continues after it. */
export async function playNextVideo(page: PlayerPage, id: string): Promise<void> {
  if (id === page.lordId) return

  page.openPanel = ''
  page.putNextInVideoFeed(id)
  const refusal = await switchToVideoIndex(page, page.videoFeedIndex + 1, 0, beginVideoSwitch(page))
  if (!refusal) return

  page.removeFromVideoFeed(id)
  if (!page.isHidden) dialogs.toast(refusal)
}

/** Guards against race conditions: cancels earlier switches. The result tells whether this is the latest. */
function beginVideoSwitch(page: PlayerPage): () => boolean {
  const request = ++page._latestSwitchRequest
  page.videoSwipePending = 0
  return () => request === page._latestSwitchRequest && !page.videoPageClosed
}

/** Returns the last refusal if all videos that were tried are deleted or hidden. */
async function switchPastRefused(
  page: PlayerPage,
  direction: Direction,
  isLatest: () => boolean,
): Promise<string> {
  let refusal = ''
  for (let attempt = 0; attempt < MAX_REFUSED; attempt++) {
    if (direction > 0) await page.ensureNextVideo()
    else await page.ensureVideoFeedSeeked()
    const id = page.videoFeed[page.videoFeedIndex + direction]
    if (!id || !isLatest()) break

    refusal = await switchToVideoIndex(page, page.videoFeedIndex + direction, direction, isLatest)
    if (!refusal) break
    page.removeFromVideoFeed(id)
  }
  return refusal
}

/** Returns why the video can't be shown, unless a retry may help. `direction` is 0 for a chosen video. */
async function switchToVideoIndex(
  page: PlayerPage,
  index: number,
  direction: Direction | 0,
  isLatest: () => boolean,
): Promise<string> {
  const id = page.videoFeed[index]
  if (!id || index === page.videoFeedIndex) return ''

  try {
    // Offline, a cached detail isn't enough: only a reply from the server shows that the video can load.
    if (networkState.isOffline() && !page.isVideoLoaded(id)) delete page.videoDetailCache[id]
    const video = await page.getVideoDetail(id)
    const refusal = refusalOf(video, page.isPreview)
    if (refusal) return refusal.desc

    const isInterrupted = direction && (page.isHidden || page.anyPanelOpen || page.isLandscape)
    if (isInterrupted || !isLatest()) return ''

    if (!direction) page.putNextInVideoFeed(id) // the feed may have been reordered meanwhile
    page.videoFeedIndex = page.videoFeed.indexOf(id)
    page.videoSwipeArrival = direction
    page.showVideo(video!)
  } catch (error) {
    logger.error('[video] 切换视频失败:', error)
    const refusal = goneText(error)
    if (refusal) return refusal

    if (!isLatest() || page.isHidden) return ''
    if (networkState.isOffline()) networkState.notifyOffline()
    else dialogs.toast('视频切换失败')
  }
  return ''
}
