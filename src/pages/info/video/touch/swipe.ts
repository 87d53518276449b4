/** How far a finger has come since it was put down, in px. */
export interface Travel {
  dx: number
  dy: number
}

interface Point {
  x: number
  y: number
}

export const travelFrom = (start: Point, end: Point): Travel => ({ dx: end.x - start.x, dy: end.y - start.y })

/** Less is a tap. */
const MIN_GESTURE_PX = 12
const MIN_SWIPE_PX = 56
/** So much longer has one direction to be than the other. */
const AXIS_RATIO = 1.2
const DRAG_RATIO = 0.45
const MAX_OFFSET_PX = 96

/** What a moving finger is doing; empty while that is open. */
export function gestureOf({ dx, dy }: Travel): '' | 'swipe' | 'progress' {
  const [x, y] = [Math.abs(dx), Math.abs(dy)]
  if (x >= MIN_GESTURE_PX && x > AXIS_RATIO * y) return 'progress'
  return y >= MIN_GESTURE_PX && y > AXIS_RATIO * x ? 'swipe' : ''
}

/** Where a finger that was lifted leads: to the next video (1), to the one before (-1), nowhere (0). */
export function swipeOf({ dx, dy }: Travel): 1 | -1 | 0 {
  if (Math.abs(dy) < MIN_SWIPE_PX || Math.abs(dy) <= AXIS_RATIO * Math.abs(dx)) return 0
  return dy < 0 ? 1 : -1
}

/** How far the video follows the finger, in px. */
export function offsetOf({ dy }: Travel): number {
  return Math.max(-MAX_OFFSET_PX, Math.min(MAX_OFFSET_PX, Math.round(DRAG_RATIO * dy)))
}
