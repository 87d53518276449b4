// Uses only Node's own modules, since packages may not be installed yet.
import { existsSync, readFileSync } from 'node:fs'
import util from 'node:util' // `{ parseEnv }` would fail in old versions of Node, before `installPackages` refuses them
import { exitWithError } from './processes.mjs'

/** Settings from the environment, or else from the file ".env". */
export const settings = (file = '.env') => ({
  ...(existsSync(file) && parse(file)),
  ...process.env,
})

/** Node drops a line without "=", and the setting after it: "DEMO_DATA 0" would open demo accounts in production. */
function parse(file) {
  const text = readFileSync(file, 'utf8').replace(/^[ \t]+#.*/gm, '') // Node reads indented comments as settings
  const withoutQuotes = text.replace(/=[ \t]*(["'`])[^]*?\1/g, (value) => `=${value.replace(/[^\n]/g, '')}`)
  const lines = withoutQuotes.split('\n')
  const wrong = lines.findIndex((line) => line.trim() && !/^#|=/.test(line))
  if (wrong < 0) return util.parseEnv(text)

  const [name = 'NAME'] = /^\w+(?=[\s:])/.exec(lines[wrong].trimStart()) ?? [] // not the value: it may be a secret
  exitWithError(`Line ${wrong + 1} of ${file} has no "=". It should be ${name}=…`)
}
