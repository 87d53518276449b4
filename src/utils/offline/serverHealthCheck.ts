import { fetchAppConfig } from '../appConfig'
import { msSince } from '../msSince'
import { networkState } from './networkState'

const FIRST_MS = 3000
const LONGEST_MS = 30_000
/** What is missing is loaded again at each return. So soon after one, a further loss is that of the same request. */
const SAME_LOSS_MS = 10_000

/**
 * Asks a server that has left a request without a reply until it answers. Where nothing else asks, what is missing
 * would stay away although only this one request was lost.
 */
export function startServerHealthCheck(): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let delayMs = FIRST_MS
  let backAt = 0

  networkState.subscribe((offline) => {
    clearTimeout(timer)
    if (!offline) backAt = Date.now()
    else {
      if (msSince(backAt) > SAME_LOSS_MS) delayMs = FIRST_MS
      wait()
    }
  })

  function wait(): void {
    clearTimeout(timer)
    timer = setTimeout(ask, delayMs)
    delayMs = Math.min(2 * delayMs, LONGEST_MS)
  }

  /** A device without a connection tells its return by itself. */
  async function ask(): Promise<void> {
    if (!networkState.isDeviceOffline()) await fetchAppConfig()
    if (networkState.isOffline()) wait()
  }
}
