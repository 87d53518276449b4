// `npm start`: a living app from a fresh clone, and within seconds from then on.
import { buildApp, installPackages, run, settings, stop } from './setup.mjs'

await installPackages()
if (await buildApp()) stop('The app could not be built: see the lines above.')
process.exit(await run(process.execPath, ['--import', 'tsx', 'server/main.ts'], settings()))
