// `npm run dev`: the same app with live reload, in front of the same server.
import { installPackages, run, settings, tool } from './setup.mjs'

await installPackages()
const programs = [
  run(process.execPath, ['--watch', '--import', 'tsx', 'server/main.ts'], { ...settings(), WITH_VITE: '1' }),
  tool('vite', ['--host'], settings()),
]
await Promise.race(programs)
process.emit('SIGINT', 'SIGINT') // "q" ends Vite alone: the server would keep its port
await Promise.all(programs)
