import { createInterface } from 'node:readline'
import { inspect } from 'node:util'
import { type Commands, type CommandContext, UsageError } from './commands/command'
import { accounts } from './commands/accounts'
import { announcements } from './commands/announcements'
import { backup } from './commands/backup'
import { moderation } from './commands/moderation'
import { orders } from './commands/orders'
import { approvals } from './commands/approvals'
import { type Database, UnreadableDatabase } from './db/database'
import { openExistingDatabase } from './db/existingDatabase'
import { ApiError, fail } from './http/reply'
import { loadSender, printingSender } from './sender'
import { queueFrame } from './services/outbox'
import { ownSecret } from './services/secrets'
import { settings } from './settings'

/** Command line for the operator, such as `npm run admin -- approve 12`. May run beside the server. */
const commands: Commands = {
  ...approvals,
  ...orders,
  ...moderation,
  ...accounts,
  ...announcements,
  ...backup,
}

/** No truncation: by default, only the first 100 entries of a list would be printed. */
const INSPECT_OPTIONS = { maxArrayLength: null, maxStringLength: null, depth: null }

/** Option that answers the question before a change, for scripts. */
const YES = '--yes'

const argv = process.argv.slice(2).filter((arg) => arg !== YES)
const isConfirmed = process.argv.includes(YES)
const wordCount = [2, 1].find((count) => Object.hasOwn(commands, argv.slice(0, count).join(' '))) ?? 0
const name = argv.slice(0, wordCount).join(' ')

const { dataDir, publicUrl, port, sender } = settings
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
  sendText: async (target, text) =>
    (sender ? await loadSender(sender) : printingSender).sendText(target, text),
  confirm,
}

try {
  const option = argv.find((arg) => /^--?[a-z]+$/i.test(arg)) // would otherwise become part of a reason
  if (!wordCount) throw new UsageError(argv.length ? `There is no command "${argv[0]}".` : '')
  if (option) throw new UsageError(`There is no option "${option}": nothing was done.`)
  const output = await commands[name].run(context, argv.slice(wordCount))
  if (typeof output === 'string') print(`Done: ${name} ${output}`)
  else print(output.length ? inspect(output, INSPECT_OPTIONS) : 'The list is empty.')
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

async function confirm(change: string): Promise<void> {
  if (context.db.isBackup)
    fail(409, `"${dataDir}" is a backup that no server has started on: it can only be read.`)
  if (isConfirmed) return
  print(`${name} ${change}`)
  if (!process.stdin.isTTY) fail(400, `Nothing was done: without a terminal, this needs ${YES}.`)
  const terminal = createInterface({ input: process.stdin, output: process.stdout })
  const answer = await new Promise<string>((resolve) => {
    terminal.once('close', () => resolve('')) // Ctrl-C
    terminal.question('Go on? (y/n) ', resolve)
  })
  terminal.close()
  if (!/^\s*y(es)?\s*$/i.test(answer)) fail(400, 'Nothing was done.')
}

/** Prints invisible characters as escapes. In users' texts, some of them reverse or hide what follows. */
function print(text: string): void {
  const isJoiner = (character: string): boolean => character === '\u200d' // part of many emojis
  console.log(
    text.replace(/[\p{Cf}\p{Zl}\p{Zp}]|[^\P{Cc}\n]/gu, (character) =>
      isJoiner(character) ? character : `\\u${character.codePointAt(0)!.toString(16).padStart(4, '0')}`,
    ),
  )
}
