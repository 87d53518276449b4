/** Time after the start that is reserved for the first screen. */
const STARTUP_MS = 1500
/** Maximum wait for an idle moment. A busy phone runs the work anyway. */
const MAX_WAIT_MS = 2000

const startupOver = new Promise<void>((resolve) => setTimeout(resolve, STARTUP_MS))

/** Resolves after `STARTUP_MS`, when the browser is idle: for work that the start doesn't need. */
export async function afterStartup(): Promise<void> {
  await startupOver
  await whenIdle()
}

/** Resolves when the browser is idle, also during the start. */
export async function whenIdle(): Promise<void> {
  // Safari has no `requestIdleCallback`.
  if (typeof requestIdleCallback !== 'function') return
  await new Promise((resolve) => requestIdleCallback(resolve, { timeout: MAX_WAIT_MS }))
}
