// `npm run check`: format, lint and types, in parallel, for all files that have changed since the last run.
import { runChecks } from './checks.mjs'
import { installPackages } from './installPackages.mjs'

await installPackages()
const failed = await runChecks({ isQuick: true })
console.log(failed.length ? `Not in order: ${failed.join(', ')}.` : 'Format, lint and types are in order.')
process.exit(failed.length ? 1 : 0)
