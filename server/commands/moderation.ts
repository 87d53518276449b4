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
  parseId,
  refuseExtraArguments,
} from './command'

/** For what users do themselves, too. Where that needs the connections, the running server has them. */
function contextOf(desk: CommandContext): Context {
  const context: Partial<Context> = {
    ...desk,
    filesDir: join(desk.dataDir, 'files'),
    /** An app that asks for its counts learns that its session has ended. */
    disconnectSignedOut: (userId) => desk.pushFrame(userId, { type: 'unread' }),
  }
  return context as Context // the rest is for requests
}

/** Does something to a content, comment or user, who reads the reason. */
const judge = (work: (context: Context, id: number, why?: string) => void | Promise<void>): Command =>
  recordCommand((desk, id, why) => work(contextOf(desk), id, why || undefined), '"why"')

/** What users have reported, and what is done about it. */
export const moderation: Commands = {
  reports: listCommand((desk) => openReports(desk, desk.home)),
  dismiss: recordCommand(dismissReport),
  comments: {
    asks: '12',
    run(desk, [id, ...others]) {
      const contentId = parseId(id)
      refuseExtraArguments(others)
      const comments = commentsBelow(desk, contentId)
      return comments.length ? comments : `${id}: none`
    },
  },
  remove: judge(takeDownContent),
  'remove comment': judge(takeDownComment),
  suspend: judge(suspendUser),
  restore: recordCommand((desk, id) => restoreUser(contextOf(desk), id)),
}
