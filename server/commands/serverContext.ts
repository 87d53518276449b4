import { join } from 'node:path'
import type { Context } from '../context'
import { RateLimiter } from '../http/rateLimiter'
import type { CommandContext } from './command'

const onlyForRequests = (): never => {
  throw new Error('Commands can neither send codes nor handle uploads.')
}

/** The context that the server's own services need. WebSocket messages go through the running server. */
export const serverContextOf = (context: CommandContext): Context => ({
  ...context,
  filesDir: join(context.dataDir, 'files'),
  /** The app then requests its counts, and learns that its session has ended. */
  disconnectSignedOut: (userId) => context.pushFrame(userId, { type: 'unread' }),
  rateLimiter: new RateLimiter(context.now),
  sendCode: onlyForRequests,
  makeFile: onlyForRequests,
  freeBytes: onlyForRequests,
  tempDir: join(context.dataDir, 'unfinished'),
})
