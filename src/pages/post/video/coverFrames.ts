interface Size {
  width: number
  height: number
}

const BATCH_SIZE = 8
const FRAME_INTERVAL_MS = 1000

/** The largest frame of a film's shape that leaves room around it. */
export function coverFrame(area: Size, ratio: number): Size {
  const [maxWidth, maxHeight] = [0.82 * area.width, 0.78 * area.height]
  const width = Math.min(maxWidth, maxHeight * ratio)
  return { width: Math.round(width), height: Math.round(width / ratio) }
}

/** When the next pictures of a film are taken: one a second, a few at once. */
export function frameTimes(fromMs: number, durationMs: number): number[] {
  const left = Math.ceil((durationMs - fromMs) / FRAME_INTERVAL_MS)
  return Array.from(
    { length: Math.min(BATCH_SIZE, Math.max(left, 0)) },
    (_, index) => fromMs + index * FRAME_INTERVAL_MS,
  )
}
