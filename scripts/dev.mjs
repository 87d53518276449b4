// `npm run dev`: starts the server, and the app with hot reload.
import { installPackages } from './installPackages.mjs'
import { run, runTool } from './processes.mjs'
import { settings } from './settings.mjs'

await installPackages()
const programs = [
  run(process.execPath, ['--watch', '--import', 'tsx', 'server/main.ts'], { ...settings(), WITH_VITE: '1' }),
  runTool('vite', ['--host'], settings()),
]
await Promise.race(programs)
process.emit('SIGINT', 'SIGINT') // the key "q" only ends Vite: the server would go on and keep its port
await Promise.all(programs)
