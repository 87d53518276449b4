/*
 * Starts the server step by step, from what changes nothing to what does: it loads the sender,
 * takes the port, checks and locks the data folder, and only then opens and fills the database. A
 * summary for the operator follows, while demo pictures are drawn in the background. Expected
 * failures end in `exitWithError` with one message and exit code 1.
 */
import { prepareServer } from './app'
import { isDiskFullError, UnreadableDatabase } from './db/database'
import { lockFolder } from './db/folderLock'
import { seedNewDatabase } from './db/seed'
import { drawDemoPicture, drawDemoPictures } from './db/seed/drawing'
import { hasDemoAccounts, shiftDemoData } from './db/seed/shiftDates'
import { demoPassword } from './db/seed/password'
import { folderError, listenError } from './startupChecks.mjs'
import { loadSender } from './sender'
import { startImageWorkers } from './services/files/imageWorkers'
import { misspelledSettings, settings } from './settings'

const { dataDir, port, host, demoData, missingOperatorSettings, mapTiles, mapService } = settings
/**
 * Without a SENDER setting this stays empty: spreading it below adds nothing, and the last message
 * says where login codes appear.
 */
const sender =
  settings.sender &&
  (await loadSender(settings.sender).catch(({ message }) =>
    exitWithError(`SENDER=${settings.sender} can't send anything: ${message}.`),
  ))
const { app, context, open } = await prepareServer({ dataDir, makeFile: drawDemoPicture, ...sender })

// Listens first: if the port is taken, this server exits before it changes anything.
try {
  await app.listen({ port, host })
} catch (error) {
  exitWithError(listenError(error, host, port))
}
const dataDirError = folderError(dataDir)
if (dataDirError) exitWithError(dataDirError)
// From here on, this process is the only server that works with the folder, so the database may be
// changed.
if (!lockFolder(dataDir))
  exitWithError(
    `Another server is already running with the data in "${dataDir}". Stop it first, or name another folder in DATA_DIR.`,
  )

/**
 * The order matters: demo accounts are looked for after seeding, since a new database gets them
 * there. A password is only determined if such accounts exist.
 */
const { isNew, isDemoCurrent, hasDemo, password } = await open(async () => {
  const isNew = seedNewDatabase(context, demoData)
  const isDemoCurrent = shiftDates()
  const hasDemo = hasDemoAccounts(context)
  return {
    isNew,
    isDemoCurrent,
    hasDemo,
    password: hasDemo && (await demoPassword(context, dataDir, settings.demoPassword)),
  }
}).catch((error) => {
  if (error instanceof UnreadableDatabase) exitWithError(error.message)
  if (isDiskFullError(error))
    exitWithError(`The disk of "${dataDir}" is full. Free some space and start again.`)
  // Anything unexpected keeps its stack trace and ends the start.
  throw error
})

/**
 * Entries whose condition isn't met are false and are filtered out before printing. main.test.ts
 * waits for the words "are printed here" in the last one.
 */
const messages = [
  settings.withVite
    ? 'The server is ready: open the app at the address that Vite prints.'
    : `柏舟集 is ready:  ${settings.publicUrl || `http://localhost:${port}`}`,
  isNew &&
    (hasDemo
      ? `A new database was created in "${dataDir}" and filled with demo data (DEMO_DATA=0 creates an empty one).`
      : `A new, empty database was created in "${dataDir}".`),
  hasDemo &&
    `Phone number:    13800000001  (… 13800000020 are other demo users)\n  Password:        ${password}`,
  !isDemoCurrent && 'The demo data keeps its dates and grows old, because new users have signed up.',
  !hasDemo &&
    missingOperatorSettings.length > 0 &&
    `The terms of use don't name the operator: ${missingOperatorSettings.join(', ')} must be set.`,
  !hasDemo &&
    !(mapTiles && mapService) &&
    'Maps only show the places that users have named: MAP_TILES and MAP_SERVICE are not both set (see docs/deployment.md).',
  ...misspelledSettings.map(({ name, meant }) => `${name} is not a setting. Did you mean ${meant}?`),
  !sender && 'SENDER is not set: login codes for any phone number are printed here.',
]
startImageWorkers()
console.log(`\n  ${messages.filter(Boolean).join('\n\n  ')}\n`)

// Not awaited, since the server already answers requests. A failure is only logged.
if (hasDemo)
  drawDemoPictures(context.filesDir).catch((error) =>
    console.error('The demo pictures could not be drawn:', error.message),
  )

/** The server also starts if shifting the demo data fails. */
function shiftDates(): boolean {
  try {
    return shiftDemoData(context)
  } catch (error) {
    console.error('The demo data could not be moved to today:', error)
    // False would print that new users are the reason for old dates, which would be wrong after an
    // error.
    return true
  }
}

/**
 * The return type `never` tells TypeScript that nothing runs after a call, so `sender` needs no
 * case for a failed load.
 */
function exitWithError(message: string): never {
  console.error(message)
  process.exit(1)
}
