import type { FastifyInstance } from 'fastify'
import type { Database } from './db/database'
import type { RateLimiter } from './http/rateLimiter'
import type { Frame } from './services/chats/webSockets'

/** What the routes and services work with; made once for a running server. */
export interface Context {
  db: Database
  /** Epoch ms; the tests set the clock. */
  now: () => number
  /** Hands a login code to its phone number or e-mail address; it can be used for so many minutes. */
  sendCode: (target: string, code: string, minutes: number) => void | Promise<void>
  /** Sends a text message to a phone number. */
  sendText: (phone: string, text: string) => void | Promise<void>
  /** Sends a frame to every open app of a user. */
  pushFrame: (userId: number, frame: Frame) => void
  /** Ends the connections of those apps of a user that are signed out. */
  disconnectSignedOut: (userId: number) => void
  /** What one user may do in a minute. */
  rateLimiter: RateLimiter
  /** Folder of the uploaded files. */
  filesDir: string
  /** Makes a known file that is not there yet: a demo picture is drawn when it is first wanted. */
  makeFile: (path: string) => Promise<void>
  /** What is free on the disk where they lie. */
  freeBytes: () => number
  /** Folder of what is still being written. */
  tempDir: string
  /** Key of the signatures that this server gives out. */
  secret: string
}

/** The paths of one family. A handler returns the `data` of its reply, or turns the request down with `fail`. */
export type Routes = (app: FastifyInstance, context: Context) => void
