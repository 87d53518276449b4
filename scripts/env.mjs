// Loads packages and settings for commands that run a server module: `node --import ./scripts/env.mjs …`
import { installPackages, settings, stop } from './setup.mjs'

// Files that root has created can't be changed by other users.
process.on('uncaughtException', (error) => {
  if (error.code === 'EACCES')
    stop(`No access to ${error.path}. Run this as the user who runs the server; they should own it, too.`)
  if (error.code?.startsWith('ERR_PARSE_ARGS')) stop(error.message)
  console.error(error)
  process.exit(1)
})

await installPackages() // before Node resolves `--import tsx`
Object.assign(process.env, settings())
