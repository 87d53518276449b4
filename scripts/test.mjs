// `npm test`: runs all checks and tests, and prints a summary.
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { runChecks } from './checks.mjs'
import { ensureBrowser } from './browser.mjs'
import { buildApp } from './buildApp.mjs'
import { installPackages } from './installPackages.mjs'
import { runTool } from './processes.mjs'
import { checkBundleSize } from './bundleSize.mjs'

const UNIT_REPORT = '.cache/unit-tests.json'
const BROWSER_REPORT = '.cache/browser-tests.json'

const counts = { passed: 0, failed: 0 }
/** Failures of the unit tests. The summary repeats them, since the output is long. */
const problems = []
const read = (name) => JSON.parse(readFileSync(name, 'utf8'))

/**
 * Vitest's exit code decides whether the step failed; the counts come from the file that
 * unitReport.ts writes to the path in UNIT_REPORT.
 */
async function unitTests() {
  mkdirSync('.cache', { recursive: true })
  const reporters = ['--reporter=default', '--reporter=./scripts/unitReport.ts']
  const code = await runTool('vitest', ['run', ...reporters], { UNIT_REPORT })
  const report = read(UNIT_REPORT)
  counts.passed += report.passed
  counts.failed += report.failed
  problems.push(...report.problems)
  return code
}

async function browserTests() {
  rmSync('.cache/e2e', { recursive: true, force: true })
  const code = await runTool('playwright', ['test', '--reporter=list,json'], {
    CHROMIUM: await ensureBrowser(),
    PLAYWRIGHT_JSON_OUTPUT_NAME: BROWSER_REPORT,
  })
  const { stats } = read(BROWSER_REPORT)
  // A flaky test failed first but passed on a retry, so it counts as passed.
  counts.passed += stats.expected + stats.flaky
  counts.failed += stats.unexpected
  return code
}

/** The linter takes two minutes on one core, so it runs beside the tests. */
async function checksAndUnitTests() {
  // Failed checks are added here by themselves, while the tests' exit code goes back to the loop,
  // which adds the name of the step.
  const [failedChecks, code] = await Promise.all([runChecks({ isQuick: false }), unitTests()])
  failed.push(...failedChecks)
  return code
}

const failed = []
const steps = [
  ['format, lint, types, unit and server tests', checksAndUnitTests],
  ['build', buildApp],
  ['limits', checkBundleSize],
  ['browser tests', browserTests],
]

await installPackages()
// Without old reports, a tool that ends before writing its own makes read() throw, and the step
// fails instead of counting earlier results.
rmSync(UNIT_REPORT, { force: true })
rmSync(BROWSER_REPORT, { force: true })

// A truthy result, such as exit code 1, or an exception marks the step as failed. The loop goes
// on, so one run shows the problems of later steps, too.
for (const [name, step] of steps) {
  console.log(`\n── ${name}`)
  try {
    if (await step()) failed.push(name)
  } catch (error) {
    console.error(error)
    failed.push(name)
  }
}

console.log(`\n${counts.passed} passed, ${counts.failed} failed`)
problems.forEach((problem) => console.error(problem))
if (failed.length) console.error(`Not in order: ${failed.join(', ')}.`)
// Depends on the steps, not on the counts: a lint error gives 1 even with "0 failed".
process.exit(failed.length ? 1 : 0)
