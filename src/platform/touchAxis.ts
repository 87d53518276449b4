/** A finger that moves less has tapped. */
const TAP_TOLERANCE_PX = 6

/** The way that a finger has taken after moving by `x` and `y`; empty as long as it may be a tap. */
export function touchAxis(x: number, y: number): 'x' | 'y' | '' {
  if (Math.max(Math.abs(x), Math.abs(y)) < TAP_TOLERANCE_PX) return ''
  return Math.abs(x) > Math.abs(y) ? 'x' : 'y'
}
