import { join } from 'node:path'
import type { Context } from '../context'
import {
  commentsBelow,
  restoreUser,
  suspendUser,
  takeDownComment,
  takeDownContent,
} from '../services/moderation'
import { dismissReport, openReports } from '../services/reports'
import {
  recordCommand,
  type Command,
  type Commands,
  type CommandContext,
  listCommand,
  sublistCommand,
} from './command'

/** The context that the server's own services need. WebSocket messages go through the running server. */
function serverContextOf(context: CommandContext): Context {
  const serverContext: Partial<Context> = {
    ...context,
    filesDir: join(context.dataDir, 'files'),
    /** The app then requests its counts, and learns that its session has ended. */
    disconnectSignedOut: (userId) => context.pushFrame(userId, { type: 'unread' }),
  }
  return serverContext as Context // these commands don't need the missing fields
}

/** A command with a reason, which is shown to the affected user. */
const moderationCommand = (
  work: (context: Context, id: number, reason?: string) => void | Promise<void>,
): Command =>
  recordCommand((context, id, reason) => work(serverContextOf(context), id, reason || undefined), '"why"')

export const moderation: Commands = {
  reports: listCommand((context) => openReports(context, context.appUrl)),
  dismiss: recordCommand(dismissReport),
  comments: sublistCommand(commentsBelow),
  remove: moderationCommand(takeDownContent),
  'remove comment': moderationCommand(takeDownComment),
  suspend: moderationCommand(suspendUser),
  restore: recordCommand((context, id) => restoreUser(serverContextOf(context), id)),
}
