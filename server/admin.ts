import { inspect } from 'node:util'
import { type Command, type Commands, type CommandContext, UsageError } from './commands/command'
import { announcements } from './commands/announcements'
import { backup } from './commands/backup'
import { moderation } from './commands/moderation'
import { orders } from './commands/orders'
import { approvals } from './commands/approvals'
import { type Database, UnreadableDatabase } from './db/database'
import { openExistingDatabase } from './db/existingDatabase'
import { ApiError } from './http/reply'
import { queueFrame } from './services/outbox'
import { ownSecret } from './services/secrets'
import { settings } from './settings'

/** Command line for the operator, such as `npm run admin -- approve 12`. May run beside the server. */
const commands: Commands = { ...approvals, ...orders, ...moderation, ...announcements, ...backup }

/** No truncation: by default, only the first 100 entries of a list would be printed. */
const INSPECT_OPTIONS = { maxArrayLength: null, maxStringLength: null, depth: null }

const argv = process.argv.slice(2)
const wordCount = [2, 1].find((count) => Object.hasOwn(commands, argv.slice(0, count).join(' '))) ?? 0
const name = argv.slice(0, wordCount).join(' ')

try {
  if (!wordCount) throw new UsageError(argv.length ? `There is no command "${argv[0]}".` : '')
  const output = await run(commands[name], argv.slice(wordCount))
  console.log(
    typeof output === 'string'
      ? `${name} ${output}`
      : output.length
        ? inspect(output, INSPECT_OPTIONS)
        : 'The list is empty.',
  )
} catch (error) {
  if (error instanceof UsageError) {
    if (error.message) console.error(error.message)
    const matching = Object.entries(commands).filter(([each]) => !wordCount || each.split(' ')[0] === argv[0])
    console.error(matching.map(([each, { usage }]) => `npm run admin -- ${each} ${usage}`.trim()).join('\n'))
    process.exitCode = 2
  } else if (error instanceof ApiError || error instanceof UnreadableDatabase) {
    console.error(error.message)
    process.exitCode = 1
  } else throw error
}

function run(command: Command, args: string[]): ReturnType<Command['run']> {
  const { dataDir, publicUrl, port } = settings
  let db: Database | undefined
  const context: CommandContext = {
    /** Opened on first use, because a backup doesn't need it. */
    get db() {
      return (db ??= openExistingDatabase(dataDir))
    },
    get secret() {
      return ownSecret(context.db)
    },
    dataDir,
    appUrl: publicUrl || `http://localhost:${port}`,
    now: Date.now,
    pushFrame: (userId, frame) => queueFrame(context, userId, frame),
  }
  return command.run(context, args)
}
