// `npm run build`: builds the app like `npm start`, without starting a server. A running server isn't interrupted.
import { buildApp, installPackages, stop } from './setup.mjs'

await installPackages()
if (await buildApp()) stop('The app could not be built: see the lines above.')
