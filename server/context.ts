import type { FastifyInstance } from 'fastify'
import type { Database } from './db/database'
import type { RateLimiter } from './http/rateLimiter'
import type { Frame } from './services/chats/webSockets'

/** Dependencies of the routes and services, created once per server. */
export interface Context {
  db: Database
  /** Epoch ms. Tests replace the clock. */
  now: () => number
  /** Sends a verification code to a phone number or e-mail address. It is valid for `minutes`. */
  sendCode: (target: string, code: string, minutes: number) => void | Promise<void>
  /** Sends a text to a phone number or e-mail address. */
  sendText: (target: string, text: string) => void | Promise<void>
  /** Sends a WebSocket message to all open apps of a user. */
  pushFrame: (userId: number, frame: Frame) => void
  /** Closes those of the user's WebSockets whose session has ended. */
  disconnectSignedOut: (userId: number) => void
  rateLimiter: RateLimiter
  /** Folder of the uploaded files. */
  filesDir: string
  /** Creates a known file that doesn't exist yet: demo pictures are drawn when first requested. */
  makeFile: (path: string) => Promise<void>
  /** Free space on the disk of `filesDir`. */
  freeBytes: () => number
  /** Folder for files that are still being written. */
  tempDir: string
  /** Key for signed URLs, upload policies and hashed codes. */
  secret: string
}

/**
 * Registers the endpoints of one area. A handler returns the `data` of its reply, or refuses the request with `fail`.
 */
export type Routes = (app: FastifyInstance, context: Context) => void
