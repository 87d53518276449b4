/*
 * Sends one text to the users after checking its length and asking the operator.
 */
import { announce, countRecipients } from '../services/announcements'
import { type Commands, UsageError } from './command'

const MAX_CHARS = 1000

export const announcements: Commands = {
  announce: {
    usage: '"what has changed"',
    async run(context, args) {
      // Joining the arguments makes quotes optional: `terms changed` and `"terms changed"` give
      // the same text.
      const text = args.join(' ').trim()
      if (!text) throw new UsageError('A text is missing.')
      if (text.length > MAX_CHARS)
        throw new UsageError(`The text has ${text.length} characters; ${MAX_CHARS} are allowed.`)
      // Counted for this very text, so a repeat after an interruption names just the users still
      // without it.
      const change = `to ${countRecipients(context, text)} users: ${text}`
      await context.confirm(change)
      await announce(context, text)
      return change
    },
  },
}
