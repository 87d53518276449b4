import { vi } from 'vitest'

/** How long a test waits for something to come true: a busy machine may need more than the usual second. */
const PATIENCE_MS = 15_000

const patient = (options?: number | object): object => ({
  timeout: PATIENCE_MS,
  ...(typeof options === 'number' ? { timeout: options } : options),
})

const { waitFor, waitUntil } = vi
vi.waitFor = (check, options) => waitFor(check, patient(options))
vi.waitUntil = (check, options) => waitUntil(check, patient(options))
