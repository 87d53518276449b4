// `npm start`: installs, builds and starts everything, also in a fresh clone.
import { addressError } from '../server/startupChecks.mjs'
import { buildApp } from './buildApp.mjs'
import { installPackages } from './installPackages.mjs'
import { exitWithError, run } from './processes.mjs'
import { settings } from './settings.mjs'

await installPackages()
if (await buildApp(checkAddress)) exitWithError('The app could not be built: see the lines above.')
process.exit(await run(process.execPath, ['--import', 'tsx', 'server/main.ts'], settings()))

/** Reports a wrong address before the build, not after it. */
async function checkAddress() {
  const { HOST, PORT } = settings()
  const error = await addressError(HOST || 'localhost', PORT || 8080)
  if (error) exitWithError(error)
}
