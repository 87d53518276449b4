import { fetchAppConfig } from '../appConfig'
import { msSince } from '../msSince'
import { networkState } from './networkState'

const MIN_DELAY_MS = 3000
const MAX_DELAY_MS = 30_000
/** What is missing is loaded again at each return. So soon after one, a further loss is that of the same request. */
const BACKOFF_RESET_MS = 10_000

/**
 * Asks a server that has left a request without a reply until it answers. Where nothing else asks, what is missing
 * would stay away although only this one request was lost.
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

  /** A device without a connection tells its return by itself. */
  async function check(): Promise<void> {
    if (!networkState.isDeviceOffline()) await fetchAppConfig()
    if (networkState.isOffline()) scheduleCheck()
  }
}
