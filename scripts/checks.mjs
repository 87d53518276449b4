import { tool } from './setup.mjs'

/** Writes down what a check has found, so that the next one reads only what has changed since. */
const cacheOptions = (name) => [
  '--cache',
  '--cache-strategy',
  'content',
  '--cache-location',
  `.cache/${name}`,
]
const types = (name, command, project) => () =>
  tool(command, ['-p', project, '--incremental', '--tsBuildInfoFile', `.cache/types/${name}`])

/**
 * Everything that is found without running the project. The linter's rules on imports look into other files, which
 * its cache doesn't notice: `isQuick` takes that into the bargain.
 */
const checks = ({ isQuick }) => [
  ['format', () => tool('prettier', ['--check', '--log-level=warn', ...cacheOptions('prettier'), '.'])],
  ['lint', () => tool('eslint', ['.', '--max-warnings=0', ...(isQuick ? cacheOptions('eslint') : [])])],
  ['types of the app', types('app', 'vue-tsc', 'tsconfig.json')],
  ['types of the app worker', types('worker', 'tsc', 'tsconfig.worker.json')],
  ['types of server and tests', types('server', 'tsc', 'tsconfig.node.json')],
]

/** Runs them side by side; gives the names of those that found something. */
export async function runChecks(how) {
  const failed = []
  await Promise.all(
    checks(how).map(async ([name, check]) => {
      if (await check()) failed.push(name)
    }),
  )
  return failed
}
