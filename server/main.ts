import { buildApp } from './app'
import { UnreadableDatabase } from './db/database'
import { fillWhenNew } from './db/seed'
import { drawPicture, drawPictures } from './db/seed/drawing'
import { hasDemoAccounts, moveDemoData } from './db/seed/moveAlong'
import { demoPassword } from './db/seed/password'
import { settings } from './settings'

const { dataDir, port, host, demoData } = settings
const { app, context } = await buildApp({ dataDir, makeFile: drawPicture }).catch((error) => {
  if (error instanceof UnreadableDatabase) stop(error.message)
  throw error
})
const isNew = fillWhenNew(context, demoData)
const isYoung = moveAlong()
const hasDemo = hasDemoAccounts(context)
const password = hasDemo && (await demoPassword(context, dataDir, settings.demoPassword))

try {
  await app.listen({ port, host })
} catch (error) {
  if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
  stop(`Port ${port} is taken. Choose another one: PORT=8081 npm start`)
}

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
  'A login by code works with any number; its code appears here.',
]
console.log(`\n  ${lines.filter(Boolean).join('\n\n  ')}\n`)

if (hasDemo)
  drawPictures(context.filesDir).catch((error) =>
    console.error('The demo pictures could not be drawn:', error),
  )

/** The demo data is nothing that a start would depend on. */
function moveAlong(): boolean {
  try {
    return moveDemoData(context)
  } catch (error) {
    console.error('The demo data could not be moved to today:', error)
    return true
  }
}

function stop(sentence: string): never {
  console.error(sentence)
  process.exit(1)
}
