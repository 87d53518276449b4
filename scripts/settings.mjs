// Uses only Node's own modules, since packages may not be installed yet.
import { existsSync, readFileSync } from 'node:fs'
import util from 'node:util' // `{ parseEnv }` would fail in old versions of Node, before `installPackages` refuses them

/** Settings from the environment, or else from the file ".env". */
export const settings = (file = '.env') => ({
  ...(existsSync(file) && util.parseEnv(readFileSync(file, 'utf8'))),
  ...process.env,
})
