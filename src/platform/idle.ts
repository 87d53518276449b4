/** For so long after a start, the first screen has the phone for itself. */
const STARTUP_MS = 1500
/** A phone that never rests gets the rest of the work all the same. */
const MAX_WAIT_MS = 2000

const startupOver = new Promise<void>((resolve) => setTimeout(resolve, STARTUP_MS))

/** Resolves when the phone has nothing better to do: for all that a start can do without. */
export async function whenIdle(): Promise<void> {
  await startupOver
  await whenResting()
}

/** The same, but also while the first screen still builds up. */
export async function whenResting(): Promise<void> {
  // Safari knows no idle time.
  if (typeof requestIdleCallback !== 'function') return
  await new Promise((resolve) => requestIdleCallback(resolve, { timeout: MAX_WAIT_MS }))
}
