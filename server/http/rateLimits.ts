import type { FastifyInstance } from 'fastify'
import { HOUR_MS } from '#shared/durations'
import type { Context } from '../context'
import { requireFreeDisk } from '../services/files/storageQuota'
import { clientAddress } from './clientAddress'
import { requireUser } from './login'
import { RateLimiter } from './rateLimiter'

declare module 'fastify' {
  interface FastifyContextConfig {
    perMinute?: number
    perHour?: number
  }
}

const READS = ['GET', 'HEAD']

/** Default limit for writes, per user and path. */
const WRITES_PER_MINUTE = 300

/**
 * Guests are counted by IP address, which a whole exhibition hall may share. So an address may send this many
 * times as much as a user.
 */
const GUESTS_PER_ADDRESS = 20

/** Route option: how many requests a user may send to this path in a minute. */
export const perMinute = (count: number) => ({ config: { perMinute: count } })

/** Route option for comments: at a fair, a user may write many in a minute, but only a script goes on for an hour. */
export const COMMENTS = { config: { perMinute: 30, perHour: 300 } }

/** Route option for searches, which the app sends while the user types. Nobody types this fast. */
export const SEARCH = perMinute(120)

/**
 * Default limit for the body of a request, in bytes: parsing a body blocks the server. The longest chat
 * message fits, also when it is URL-encoded.
 */
export const DEFAULT_BODY_LIMIT = 64 * 1024

/** Route option for whole articles: a higher body limit. File uploads have limits of their own. */
export const LONG_TEXT = { bodyLimit: 1024 * 1024 }

/**
 * Rate limiting: at most `perMinute` requests per user and path, for guests `GUESTS_PER_ADDRESS` times as
 * many per IP address. Reads are only limited where their route says so. Also keeps guests from routes with
 * a raised body limit, and refuses writes when the disk is full, except in "/open/auth".
 */
export function enforceRateLimits(app: FastifyInstance, context: Context): void {
  const hourlyLimiter = new RateLimiter(context.now, HOUR_MS)
  // Runs before the body is read, since reading it is part of the cost.
  app.addHook('onRequest', async (request) => {
    const { url, config, bodyLimit } = request.routeOptions
    const isRead = READS.includes(request.method)
    if (bodyLimit > DEFAULT_BODY_LIMIT) requireUser(request)
    if (!isRead && app.storedAnswers.find(request)) return // repeated after a lost reply: it costs nothing
    if (!isRead && !url?.startsWith('/open/auth/')) requireFreeDisk(context)
    const max = config.perMinute ?? (isRead ? Infinity : WRITES_PER_MINUTE)
    if (!url || max === Infinity) return

    const { userId } = request
    if (userId && config.perHour) hourlyLimiter.consume(url, userId, config.perHour)
    if (userId) context.rateLimiter.consume(url, userId, max)
    else context.rateLimiter.consume(url, clientAddress(request), max * GUESTS_PER_ADDRESS)
  })
}
