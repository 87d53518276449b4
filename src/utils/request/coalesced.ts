import { withTimeout } from '@/utils/withTimeout'
import { quietly } from './inlineErrors'

/** A refresh without a result after this time no longer delays the next one: a lost connection may have swallowed it. */
const MAX_WAIT_MS = 5000

/**
 * Request coalescing: runs one refresh at a time. Calls during it cause one more, after it. Otherwise, in a rush of
 * changes, each refresh would replace the one before it, and no reply would ever be shown. The returned promise waits
 * for a refresh that began after the call.
 */
export function coalesced(refresh: () => Promise<unknown>): () => Promise<void> {
  let running: Promise<unknown> | undefined
  let next: Promise<void> | undefined

  async function run(): Promise<void> {
    next = undefined
    const current = (running = refresh())
    try {
      await current
    } finally {
      if (running === current) running = undefined
    }
  }

  return () => {
    if (running)
      next ??= withTimeout(running, MAX_WAIT_MS, undefined)
        .catch(() => {}) // its own caller handles the error
        .then(() => quietly(run))
    return next ?? run()
  }
}
