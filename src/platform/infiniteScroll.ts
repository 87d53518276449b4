/**
 * Infinite scroll: calls `onEnd` once when the scroll position comes near an end, and again only after the
 * content has changed size or the user has scrolled away. So a failed load isn't repeated in a loop.
 */
export function createEndWatch(
  onEnd: () => void,
): (distancePx: number, contentPx: number, marginPx: number) => void {
  let reportedContentPx = -1
  return (distancePx, contentPx, marginPx) => {
    if (distancePx > marginPx) reportedContentPx = -1
    else if (contentPx !== reportedContentPx) {
      reportedContentPx = contentPx
      onEnd()
    }
  }
}
