/*
 * When the run ends, gathers the tests of all modules, counts them by state and writes the result
 * as JSON to the path in UNIT_REPORT, where scripts/test.mjs reads it.
 */
import { writeFileSync } from 'node:fs'
import type { Reporter } from 'vitest/node'

/** Reporter that stores counts and failures of the unit tests for the summary of `npm test`. */
export default class UnitReport implements Reporter {
  /**
   * Errors of a module or outside of tests are listed as problems but not counted as failed.
   * Skipped tests are in neither count.
   */
  onTestRunEnd(...[modules, errors]: Parameters<NonNullable<Reporter['onTestRunEnd']>>): void {
    const tests = modules.flatMap((module) => [...module.children.allTests()])
    const inState = (state: string) => tests.filter((test) => test.result().state === state)
    const failed = inState('failed')
    const report = {
      passed: inState('passed').length,
      failed: failed.length,
      problems: [
        ...failed.map((test) => `${test.module.relativeModuleId} › ${test.fullName}`),
        ...modules.flatMap((module) =>
          module.errors().map(({ message }) => `${module.relativeModuleId}: ${message}`),
        ),
        ...errors.map(({ stack, message }) => `outside of a test: ${stack ?? message}`),
      ],
    }
    writeFileSync(process.env.UNIT_REPORT!, JSON.stringify(report))
  }
}
