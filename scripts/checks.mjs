import { tool } from './setup.mjs'

/** Caches the results of a check, so that the next run only reads changed files. */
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
 * All static checks. `isQuick` uses the linter's cache, which may miss errors in imports: their rules also read other
 * files, whose changes the cache doesn't notice.
 */
const checks = ({ isQuick }) => [
  ['format', () => tool('prettier', ['--check', '--log-level=warn', ...cacheOptions('prettier'), '.'])],
  ['lint', () => tool('eslint', ['.', '--max-warnings=0', ...(isQuick ? cacheOptions('eslint') : [])])],
  ['types of the app', types('app', 'vue-tsc', 'tsconfig.json')],
  ['types of the app worker', types('worker', 'tsc', 'tsconfig.worker.json')],
  ['types of server and tests', types('server', 'tsc', 'tsconfig.node.json')],
]

/** Runs all checks in parallel. Returns the names of those that failed. */
export async function runChecks(how) {
  const failed = []
  await Promise.all(
    checks(how).map(async ([name, check]) => {
      if (await check()) failed.push(name)
    }),
  )
  return failed
}
