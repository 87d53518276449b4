import { vi } from 'vitest'

/** How long a test waits for something to come true: a busy machine may need more than the usual second. */
const PATIENCE_MS = 15_000

const waitFor = vi.waitFor
vi.waitFor = (check, options) =>
  waitFor(check, { timeout: PATIENCE_MS, ...(typeof options === 'number' ? { timeout: options } : options) })
