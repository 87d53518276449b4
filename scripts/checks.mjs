import { checkGuides } from './guides.mjs'
import { runTool } from './processes.mjs'

/** Caches the results of a check, so that the next run only checks changed files. */
const cacheOptions = (name) => [
  '--cache',
  '--cache-strategy',
  'content',
  '--cache-location',
  `.cache/${name}`,
]
const typeCheck = (name, command, project) => () =>
  runTool(command, ['-p', project, '--incremental', '--tsBuildInfoFile', `.cache/types/${name}`])

/**
 * All static checks. `isQuick` uses the linter's cache, which misses errors in imports if only the imported file has
 * changed, and leaves out promises in components.
 */
const checks = ({ isQuick }) => [
  ['format', () => runTool('prettier', ['--check', '--log-level=warn', ...cacheOptions('prettier'), '.'])],
  [
    'lint',
    () =>
      runTool(
        'eslint',
        ['.', '--max-warnings=0', ...(isQuick ? cacheOptions('eslint') : [])],
        isQuick ? {} : { LINT_COMPONENTS: '1' },
      ),
  ],
  ['types of the app', typeCheck('app', 'vue-tsc', 'tsconfig.json')],
  ['types of the app worker', typeCheck('worker', 'tsc', 'tsconfig.worker.json')],
  ['types of server and tests', typeCheck('server', 'tsc', 'tsconfig.node.json')],
  ['names in the guides', checkGuides],
]

/** Runs all checks in parallel. Returns the names of those that failed. */
export async function runChecks(options) {
  const failed = []
  await Promise.all(
    checks(options).map(async ([name, check]) => {
      if (await check()) failed.push(name)
    }),
  )
  return failed
}
