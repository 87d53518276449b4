// `npm run check`: format, lint and types, side by side, of what has changed since the last time.
import { runChecks } from './checks.mjs'
import { installPackages } from './setup.mjs'

await installPackages()
const failed = await runChecks({ isQuick: true })
console.log(failed.length ? `Not in order: ${failed.join(', ')}.` : 'Format, lint and types are in order.')
process.exit(failed.length ? 1 : 0)
