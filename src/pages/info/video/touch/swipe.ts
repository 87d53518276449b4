/** Distance of a finger from its first touch, in px. */
export interface Travel {
  dx: number
  dy: number
}

interface Point {
  x: number
  y: number
}

export const travelFrom = (start: Point, end: Point): Travel => ({ dx: end.x - start.x, dy: end.y - start.y })

const MIN_GESTURE_PX = 12
const MIN_SWIPE_PX = 56
/** How much longer one direction must be than the other. */
const AXIS_RATIO = 1.2
const DRAG_RATIO = 0.45
const MAX_OFFSET_PX = 96

/** Recognises the gesture of a moving finger; empty while it is unclear. */
export function gestureOf({ dx, dy }: Travel): '' | 'swipe' | 'progress' {
  const [x, y] = [Math.abs(dx), Math.abs(dy)]
  if (x >= MIN_GESTURE_PX && x > AXIS_RATIO * y) return 'progress'
  return y >= MIN_GESTURE_PX && y > AXIS_RATIO * x ? 'swipe' : ''
}

/** Result of a finished swipe: next video (1), previous video (-1) or none (0). */
export function swipeOf({ dx, dy }: Travel): 1 | -1 | 0 {
  if (Math.abs(dy) < MIN_SWIPE_PX || Math.abs(dy) <= AXIS_RATIO * Math.abs(dx)) return 0
  return dy < 0 ? 1 : -1
}

/** Offset of the video under a swiping finger, in px. It moves less than the finger. */
export function offsetOf({ dy }: Travel): number {
  return Math.max(-MAX_OFFSET_PX, Math.min(MAX_OFFSET_PX, Math.round(DRAG_RATIO * dy)))
}
