/*
 * Maps command names to moderation services, pairing a function that describes the record with one
 * that acts on it. Services that need the full server context get it through serverContextOf,
 * while listings and dismissals receive the command's own context.
 */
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
import {
  describeComment,
  describeContent,
  describeReport,
  describeUser,
  userIdOf,
} from '../services/recordDescriptions'
import {
  recordCommand,
  type Command,
  type Commands,
  type CommandContext,
  listCommand,
  sublistCommand,
} from './command'
import { serverContextOf } from './serverContext'

/** A command with a reason, which is shown to the affected user. */
const moderationCommand = (
  describe: (context: CommandContext, id: number) => string,
  work: (context: Context, id: number, reason: string) => void | Promise<void>,
  findId?: typeof userIdOf,
): Command =>
  recordCommand({
    describe,
    // Each call builds a new server context with its own rate limiter. Its sendCode, makeFile and
    // freeBytes throw, so `work` must not depend on them.
    work: (context, id, reason) => work(serverContextOf(context), id, reason),
    reason: DEFAULT_REASON,
    findId,
  })

export const moderation: Commands = {
  reports: listCommand((context) => openReports(context, context.appUrl)),
  dismiss: recordCommand({ describe: describeReport, work: dismissReport }),
  comments: sublistCommand(commentsBelow),
  remove: moderationCommand(describeContent, takeDownContent),
  'remove comment': moderationCommand(describeComment, takeDownComment),
  suspend: moderationCommand(describeUser, suspendUser, userIdOf),
  restore: recordCommand({
    describe: describeUser,
    // Restoring takes no reason, so this entry bypasses moderationCommand and has to convert the
    // context itself.
    work: (context, id) => restoreUser(serverContextOf(context), id),
    findId: userIdOf,
  }),
}
