import * as dialogs from '@/platform/dialogs'
import { logger } from '@/utils/logger'
import { networkState } from '@/utils/offline/networkState'
import type { PlayerPage } from '../playerMixin'
import { goneText, refusalOf } from './refusals'

/** The next video (1) or the one before (-1). */
export type Direction = 1 | -1

/** Videos in a row that may turn out to be gone, or not for this viewer, before a swipe gives up. */
const MAX_REFUSED = 3

// The ways to another video. Only the last one that was taken is still wanted.

/**
 * Goes to the next video or the one before, past those that this viewer cannot see. As long as it is on its way, a
 * swipe back takes the first one back.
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

/** Plays a video that the viewer has chosen; the order goes on after it. */
export async function playNextVideo(page: PlayerPage, id: string): Promise<void> {
  if (id === page.lordId) return

  page.openPanel = ''
  page.putNextInVideoFeed(id)
  const refusal = await switchToVideoIndex(page, page.videoFeedIndex + 1, 0, beginVideoSwitch(page))
  if (!refusal) return

  page.removeFromVideoFeed(id)
  if (!page.isHidden) dialogs.toast(refusal)
}

/** Ends every other way to a video. The returned function tells whether this one is still wanted. */
function beginVideoSwitch(page: PlayerPage): () => boolean {
  const request = ++page._latestSwitchRequest
  page.videoSwipePending = 0
  return () => request === page._latestSwitchRequest && !page.videoPageClosed
}

/** Tells why none of the next few can be shown. */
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

/**
 * `direction` is that of a swipe, 0 a choice by name. Tells why the video cannot be shown, and nothing when it is on
 * screen or may be asked for again.
 */
async function switchToVideoIndex(
  page: PlayerPage,
  index: number,
  direction: Direction | 0,
  isLatest: () => boolean,
): Promise<string> {
  const id = page.videoFeed[index]
  if (!id || index === page.videoFeedIndex) return ''

  try {
    // Nobody leaves a film for one that cannot come: without a network, the server has to answer first.
    if (networkState.isOffline() && !page.isVideoLoaded(id)) delete page.videoDetailCache[id]
    const video = await page.getVideoDetail(id)
    const refusal = refusalOf(video, page.isPreview)
    if (refusal) return refusal.desc

    const isInterrupted = direction && (page.isHidden || page.anyPanelOpen || page.isLandscape)
    if (isInterrupted || !isLatest()) return ''

    if (!direction) page.putNextInVideoFeed(id) // the feed may have found its order meanwhile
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
