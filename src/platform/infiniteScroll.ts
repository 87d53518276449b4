/**
 * Tells once that a scroll position has come near an end, and again after the content has grown or the
 * position has been elsewhere. A load that failed has not grown anything: the next try waits for the user.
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
