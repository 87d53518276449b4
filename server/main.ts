import { prepareApp } from './app'
import { isDiskFullError, UnreadableDatabase } from './db/database'
import { seedNewDatabase } from './db/seed'
import { drawPicture, drawPictures } from './db/seed/drawing'
import { hasDemoAccounts, shiftDemoData } from './db/seed/shiftDates'
import { demoPassword } from './db/seed/password'
import { folderError, listenError } from './startupChecks.mjs'
import { loadSender } from './sender'
import { startImageWorkers } from './services/files/imageWorkers'
import { settings } from './settings'

const { dataDir, port, host, demoData, unnamed } = settings
const sender =
  settings.sender &&
  (await loadSender(settings.sender).catch(({ message }) =>
    stop(`SENDER=${settings.sender} can't send anything: ${message}.`),
  ))
const { app, context, open } = await prepareApp({ dataDir, makeFile: drawPicture, ...sender })

// The port comes first: a second server, or a new version beside the old one, ends here and has changed nothing.
try {
  await app.listen({ port, host })
} catch (error) {
  stop(listenError(error, host, port))
}
const fault = folderError(dataDir)
if (fault) stop(fault)

const { isNew, isYoung, hasDemo, password } = await open(async () => {
  const isNew = seedNewDatabase(context, demoData)
  const isYoung = shiftDates()
  const hasDemo = hasDemoAccounts(context)
  return {
    isNew,
    isYoung,
    hasDemo,
    password: hasDemo && (await demoPassword(context, dataDir, settings.demoPassword)),
  }
}).catch((error) => {
  if (error instanceof UnreadableDatabase) stop(error.message)
  if (isDiskFullError(error)) stop(`The disk of "${dataDir}" is full. Make room there and start again.`)
  throw error
})

const lines = [
  settings.withVite
    ? 'The server is ready: open the app at the address that Vite prints.'
    : `柏舟集 is ready:  ${settings.publicUrl || `http://localhost:${port}`}`,
  isNew &&
    (hasDemo
      ? `A new database was made in "${dataDir}" and filled with demo data (DEMO_DATA=0 makes an empty one).`
      : `A new, empty database was made in "${dataDir}".`),
  hasDemo && `Phone number:    13800000001  (… 13800000020 are other people)\n  Password:        ${password}`,
  !isYoung && 'The demo data grows old: where people have signed up, nothing is moved to another day.',
  !hasDemo &&
    unnamed.length > 0 &&
    `The terms that people agree to don't say with whom: ${unnamed.join(', ')} must be set.`,
  !sender && 'A login by code works with any number; its code appears here.',
]
startImageWorkers()
console.log(`\n  ${lines.filter(Boolean).join('\n\n  ')}\n`)

if (hasDemo)
  drawPictures(context.filesDir).catch((error) =>
    console.error('The demo pictures could not be drawn:', error.message),
  )

/** The demo data is nothing that a start would depend on. */
function shiftDates(): boolean {
  try {
    return shiftDemoData(context)
  } catch (error) {
    console.error('The demo data could not be moved to today:', error)
    return true
  }
}

function stop(sentence: string): never {
  console.error(sentence)
  process.exit(1)
}
