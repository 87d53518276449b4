// Installs packages and loads settings for commands that use the server's modules: `node --import ./scripts/env.mjs …`
import { installPackages } from './installPackages.mjs'
import { exitWithError } from './processes.mjs'
import { settings } from './settings.mjs'

// EACCES: the file may belong to root, who has run an earlier command.
process.on('uncaughtException', (error) => {
  if (error.code === 'EACCES')
    exitWithError(
      `No access to ${error.path}. Run this as the user who runs the server; they should own it, too.`,
    )
  if (error.code?.startsWith('ERR_PARSE_ARGS')) exitWithError(error.message)
  console.error(error)
  process.exit(1)
})

await installPackages() // before Node resolves `--import tsx`
Object.assign(process.env, settings())
