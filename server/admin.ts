import { inspect } from 'node:util'
import { type Command, type Commands, type CommandContext, UsageError } from './commands/command'
import { backup } from './commands/backup'
import { moderation } from './commands/moderation'
import { orders } from './commands/orders'
import { reviews } from './commands/reviews'
import { type Database, UnreadableDatabase } from './db/database'
import { openExistingDatabase } from './db/existingDatabase'
import { ApiError } from './http/reply'
import { queueFrame } from './services/outbox'
import { ownSecret } from './services/secrets'
import { settings } from './settings'

/** What no screen decides: `npm run admin -- approve 12`. The server may run meanwhile. */
const commands: Commands = { ...reviews, ...orders, ...moderation, ...backup }

/** What waits longest stands last, and must not be cut off, nor what lies within a record. */
const WHOLE = { maxArrayLength: null, maxStringLength: null, depth: null }

const args = process.argv.slice(2)
const length = [2, 1].find((words) => Object.hasOwn(commands, args.slice(0, words).join(' '))) ?? 0
const name = args.slice(0, length).join(' ')

try {
  if (!length) throw new UsageError(args.length ? `There is no command "${args[0]}".` : '')
  const told = await run(commands[name], args.slice(length))
  console.log(
    typeof told === 'string' ? `${name} ${told}` : told.length ? inspect(told, WHOLE) : 'Nothing waits.',
  )
} catch (error) {
  if (error instanceof UsageError) {
    if (error.message) console.error(error.message)
    const alike = Object.entries(commands).filter(([each]) => !length || each.split(' ')[0] === args[0])
    console.error(alike.map(([each, { asks }]) => `npm run admin -- ${each} ${asks}`.trim()).join('\n'))
    process.exitCode = 2
  } else if (error instanceof ApiError || error instanceof UnreadableDatabase) {
    console.error(error.message)
    process.exitCode = 1
  } else throw error
}

function run(command: Command, words: string[]): ReturnType<Command['run']> {
  const { dataDir, publicUrl, port } = settings
  let db: Database | undefined
  const desk: CommandContext = {
    /** Opened by those that need it: a backup takes it as it is. */
    get db() {
      return (db ??= openExistingDatabase(dataDir))
    },
    get secret() {
      return ownSecret(desk.db)
    },
    dataDir,
    home: publicUrl || `http://localhost:${port}`,
    now: Date.now,
    pushFrame: (userId, frame) => queueFrame(desk, userId, frame),
  }
  return command.run(desk, words)
}
