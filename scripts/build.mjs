// `npm run build`: all that `npm start` does before it starts the server. One that runs meanwhile goes on.
import { buildApp, installPackages, stop } from './setup.mjs'

await installPackages()
if (await buildApp()) stop('The app could not be built: see the lines above.')
