import type { FastifyInstance } from 'fastify'
import { MINUTE_MS } from '#shared/durations'
import type { Context } from '../context'
import { refuseWithoutSpace } from '../services/files/space'
import { requireUser } from './login'
import { fail } from './reply'

declare module 'fastify' {
  interface FastifyContextConfig {
    perMinute?: number
  }
}

const READS = ['GET', 'HEAD']

/** For writes that set no limit of their own. */
const WRITES_PER_MINUTE = 300

/** Behind the address of a guest may be everybody in an exhibition hall. */
const GUESTS_PER_ADDRESS = 20

/** As the options of a route: so often may one user send this in a minute. */
export const perMinute = (count: number) => ({ config: { perMinute: count } })

/** As the option of a route that searches: much faster than anybody types. */
export const SEARCH = perMinute(120)

/** The longest body of a path in bytes: reading one holds up everybody. It takes the longest chat message, encoded. */
export const ORDINARY_BODY = 64 * 1024

/** As an option of a route that takes a whole article. Files have limits of their own. */
export const LONG_TEXT = { bodyLimit: 1024 * 1024 }

/** Counts what everybody does in the running minute. */
export class Limits {
  private minute = 0
  private readonly counts = new Map<string, number>()

  constructor(private readonly now: () => number) {}

  /** Counts one more deed of `who`, or refuses it. */
  hold(deed: string, who: string | number, most: number): void {
    const minute = Math.floor(this.now() / MINUTE_MS)
    if (minute !== this.minute) this.counts.clear()
    this.minute = minute

    const key = `${deed} ${who}`
    const count = (this.counts.get(key) ?? 0) + 1
    if (count > most) fail(429, '操作太频繁，请稍后再试')
    this.counts.set(key, count)
  }
}

/** Keeps one user from writing so much that the others wait or drown in it. */
export function holdWrites(app: FastifyInstance, context: Context): void {
  // Before the body is read, which is part of the cost; a long one is read for users alone.
  app.addHook('onRequest', async (request) => {
    const { url, config, bodyLimit } = request.routeOptions
    const isRead = READS.includes(request.method)
    if (bodyLimit > ORDINARY_BODY) requireUser(request)
    if (!isRead && !url?.startsWith('/open/auth/')) refuseWithoutSpace(context)
    const most = config.perMinute ?? (isRead ? Infinity : WRITES_PER_MINUTE)
    if (!url || most === Infinity) return

    const { userId } = request
    if (userId) context.limits.hold(url, userId, most)
    else context.limits.hold(url, request.ip, most * GUESTS_PER_ADDRESS)
  })
}
