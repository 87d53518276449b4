import { vi } from 'vitest'

/** Timeout of `vi.waitFor` and `vi.waitUntil`: a busy machine may need more than the default of 1 s. */
const WAIT_TIMEOUT_MS = 15_000

const withLongTimeout = (options?: number | object): object => ({
  timeout: WAIT_TIMEOUT_MS,
  ...(typeof options === 'number' ? { timeout: options } : options),
})

const { waitFor, waitUntil } = vi
vi.waitFor = (check, options) => waitFor(check, withLongTimeout(options))
vi.waitUntil = (check, options) => waitUntil(check, withLongTimeout(options))
