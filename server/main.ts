import { buildApp } from './app'
import { seedWhenEmpty } from './db/seed'
import { drawPicture, drawPictures } from './db/seed/drawing'
import { demoPassword } from './db/seed/password'
import { settings } from './settings'

const { app, context } = await buildApp({ dataDir: settings.dataDir, makeFile: drawPicture })
seedWhenEmpty(context)
const password = await demoPassword(context, settings.dataDir, settings.demoPassword)

try {
  await app.listen({ port: settings.port, host: settings.host })
} catch (error) {
  if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
  console.error(`Port ${settings.port} is taken. Choose another one: PORT=8081 npm start`)
  process.exit(1)
}

console.log(`
  柏舟集 is ready:  ${settings.publicUrl || `http://localhost:${settings.port}`}

  Phone number:    13800000001  (… 13800000020 are other people)
  Password:        ${password}

  A login by code works with any number; its code appears here.
`)

drawPictures(context.filesDir).catch((error) => console.error('The demo pictures could not be drawn:', error))
