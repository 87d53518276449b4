// `npm run dev`: the same app with live reload, in front of the same server.
import { installPackages, run, tool } from './setup.mjs'

await installPackages()
await Promise.race([
  run(process.execPath, ['--watch', '--import', 'tsx', 'server/main.ts']),
  tool('vite', ['--host']),
])
process.exit()
