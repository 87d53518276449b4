/** Maximum movement of a tap. */
const TAP_TOLERANCE_PX = 6

/** The main direction of a finger that has moved by `x` and `y`; empty if it may still be a tap. */
export function touchAxis(x: number, y: number): 'x' | 'y' | '' {
  if (Math.max(Math.abs(x), Math.abs(y)) < TAP_TOLERANCE_PX) return ''
  return Math.abs(x) > Math.abs(y) ? 'x' : 'y'
}
