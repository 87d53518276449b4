// `npm run build`: builds the app like `npm start`, without starting a server. A running server isn't interrupted.
import { buildApp, installPackages, exitWithError } from './setup.mjs'

await installPackages()
if (await buildApp()) exitWithError('The app could not be built: see the lines above.')
