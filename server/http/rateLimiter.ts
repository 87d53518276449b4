import { MINUTE_MS } from '#shared/durations'
import { fail } from './reply'

/** Rate limiter with a fixed window: counts requests per minute (or `windowMs`) of the clock. */
export class RateLimiter {
  private window = 0
  private readonly counts = new Map<string, number>()

  constructor(
    private readonly now: () => number,
    private readonly windowMs = MINUTE_MS,
  ) {}

  /** Counts one more `action` of a user or IP address. After `max` in a window, refuses it with 429. */
  consume(action: string, who: string | number, max: number): void {
    if (!this.allows(action, who, max)) fail(429, '操作太频繁，请稍后再试')
  }

  /** Like `consume`, but returns false instead of refusing the request. */
  allows(action: string, who: string | number, max: number): boolean {
    const window = Math.floor(this.now() / this.windowMs)
    if (window !== this.window) this.counts.clear()
    this.window = window

    const key = `${action} ${who}`
    const count = (this.counts.get(key) ?? 0) + 1
    if (count <= max) this.counts.set(key, count)
    return count <= max
  }
}
