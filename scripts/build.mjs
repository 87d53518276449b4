// `npm run build`: builds the app like `npm start`, without starting a server. A running server isn't interrupted.
import { buildApp } from './buildApp.mjs'
import { installPackages } from './installPackages.mjs'
import { exitWithError } from './processes.mjs'

await installPackages()
if (await buildApp()) exitWithError('The app could not be built: see the lines above.')
