// `npm start`: a living app from a fresh clone, and within seconds from then on.
import { addressFault } from '../server/place.mjs'
import { run, settings, stop } from './setup.mjs'

const { HOST, PORT } = settings()
const fault = await addressFault(HOST || 'localhost', PORT || 8080)
if (fault) stop(fault) // before minutes of installing and building
await import('./build.mjs')
process.exit(await run(process.execPath, ['--import', 'tsx', 'server/main.ts'], settings()))
