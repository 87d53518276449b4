import { join } from 'node:path'
import type { Context } from '../context'
import {
  commentsBelow,
  DEFAULT_REASON,
  restoreUser,
  suspendUser,
  takeDownComment,
  takeDownContent,
} from '../services/moderation'
import { dismissReport, openReports } from '../services/reports'
import { commentSubject, contentSubject, reportSubject, userIdOf, userSubject } from '../services/subjects'
import {
  recordCommand,
  type Command,
  type Commands,
  type CommandContext,
  listCommand,
  sublistCommand,
} from './command'

/** The context that the server's own services need. WebSocket messages go through the running server. */
export function serverContextOf(context: CommandContext): Context {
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
  subject: (context: CommandContext, id: number) => string,
  work: (context: Context, id: number, reason: string) => void | Promise<void>,
  findId?: typeof userIdOf,
): Command =>
  recordCommand({
    subject,
    work: (context, id, reason) => work(serverContextOf(context), id, reason),
    reason: DEFAULT_REASON,
    findId,
  })

export const moderation: Commands = {
  reports: listCommand((context) => openReports(context, context.appUrl)),
  dismiss: recordCommand({ subject: reportSubject, work: dismissReport }),
  comments: sublistCommand(commentsBelow),
  remove: moderationCommand(contentSubject, takeDownContent),
  'remove comment': moderationCommand(commentSubject, takeDownComment),
  suspend: moderationCommand(userSubject, suspendUser, userIdOf),
  restore: recordCommand({
    subject: userSubject,
    work: (context, id) => restoreUser(serverContextOf(context), id),
    findId: userIdOf,
  }),
}
