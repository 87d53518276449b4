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
import { serverContextOf } from './serverContext'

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
