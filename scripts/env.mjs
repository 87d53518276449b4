// For commands that run a program of the server by itself: `node --import ./scripts/env.mjs …`
import { installPackages, settings, stop } from './setup.mjs'

// What root has made, nobody else can change.
process.on('uncaughtException', (error) => {
  if (error.code === 'EACCES')
    stop(`No access to ${error.path}. Run this as the user who runs the server; they should own it, too.`)
  if (error.code?.startsWith('ERR_PARSE_ARGS')) stop(error.message)
  console.error(error)
  process.exit(1)
})

await installPackages() // Node resolves `--import tsx` after this
Object.assign(process.env, settings())
