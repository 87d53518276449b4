import { fetchAppConfig } from '../appConfig'
import { msSince } from '../msSince'
import { networkState } from './networkState'

const MIN_DELAY_MS = 3000
const MAX_DELAY_MS = 30_000
/**
 * Time online that resets the backoff. Before that, a new failure probably comes from the same content, which was
 * reloaded at the reconnect.
 */
const BACKOFF_RESET_MS = 10_000

/**
 * Health check with exponential backoff: polls the server after a request without a reply, until it answers.
 * Without it, content that failed to load would stay missing until something else is requested.
 */
export function startServerHealthCheck(): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let delayMs = MIN_DELAY_MS
  let reconnectedAt = 0

  networkState.subscribe((offline) => {
    clearTimeout(timer)
    if (!offline) reconnectedAt = Date.now()
    else {
      if (msSince(reconnectedAt) > BACKOFF_RESET_MS) delayMs = MIN_DELAY_MS
      scheduleCheck()
    }
  })

  function scheduleCheck(): void {
    clearTimeout(timer)
    timer = setTimeout(check, delayMs)
    delayMs = Math.min(2 * delayMs, MAX_DELAY_MS)
  }

  /** An offline device reports its reconnect itself. */
  async function check(): Promise<void> {
    if (!networkState.isDeviceOffline()) await fetchAppConfig()
    if (networkState.isOffline()) scheduleCheck()
  }
}
