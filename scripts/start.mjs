// `npm start`: a living app from a fresh clone, and within seconds from then on.
import './build.mjs'
import { run, settings } from './setup.mjs'

process.exit(await run(process.execPath, ['--import', 'tsx', 'server/main.ts'], settings()))
