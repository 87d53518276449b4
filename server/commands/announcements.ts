import { announce } from '../services/announcements'
import { type Commands, UsageError } from './command'

const MAX_CHARS = 1000

export const announcements: Commands = {
  announce: {
    usage: '"what has changed"',
    async run(context, args) {
      const text = args.join(' ').trim()
      if (!text || text.startsWith('-')) throw new UsageError('A text is missing.')
      if (text.length > MAX_CHARS)
        throw new UsageError(`The text has ${text.length} characters; ${MAX_CHARS} are allowed.`)
      return `to ${await announce(context, text)} users: done`
    },
  },
}
