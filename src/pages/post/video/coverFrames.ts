interface Size {
  width: number
  height: number
}

const BATCH_SIZE = 8
const FRAME_INTERVAL_MS = 1000

/** The largest frame with the video's aspect ratio that leaves a margin. */
export function coverFrame(area: Size, ratio: number): Size {
  const [maxWidth, maxHeight] = [0.82 * area.width, 0.78 * area.height]
  const width = Math.min(maxWidth, maxHeight * ratio)
  return { width: Math.round(width), height: Math.round(width / ratio) }
}

/** Times of the next batch of frames, one per second. */
export function frameTimes(fromMs: number, durationMs: number): number[] {
  const left = Math.ceil((durationMs - fromMs) / FRAME_INTERVAL_MS)
  return Array.from(
    { length: Math.min(BATCH_SIZE, Math.max(left, 0)) },
    (_, index) => fromMs + index * FRAME_INTERVAL_MS,
  )
}
