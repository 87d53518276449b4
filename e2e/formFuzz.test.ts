import { expect, test, vi } from 'vitest'
import { type FormKind, forms } from './support/formKinds'
import { starting } from './support/formHarness'
import { type Step, stepsOf } from './support/fuzzSteps'
import { fuzzForm } from './support/fuzzForm'

// Somebody writes on two devices while replies get lost or come late, apps end in the middle, and others change what he
// has. No word may get lost, come back, or get into another text, and who writes alone is asked nothing. Whoever changes
// what forms keep, send or ask takes more of these walks:
//
//   RUNS=200 npx vitest run e2e/formFuzz.test.ts              as many for each form
//   RUNS=200 FIRST_SEED=1000 npx vitest run e2e/formFuzz.test.ts   others
const RUNS = Number(process.env.RUNS ?? 9)
const FIRST_SEED = Number(process.env.FIRST_SEED ?? 0)
const STEPS = 12

await starting
// Nobody waits by the clock, so a walk goes the same way on every machine.
vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })

test.each(Object.entries(forms))(
  '%s: no text is lost, duplicated or mixed up when replies get lost and apps are closed',
  async (name, kind) => {
    const seeds = Array.from(
      { length: RUNS },
      (_, run) => FIRST_SEED + run * 7 + Object.keys(forms).indexOf(name),
    )
    for (const seed of seeds) {
      const steps = stepsOf(seed, STEPS)
      const { faults } = await fuzzForm(kind, steps)
      if (faults.length) expect.fail(`seed ${seed}\n${await shrink(kind, steps)}`)
    }
  },
)

/** What went wrong, told without the steps that don't matter. */
async function shrink(kind: FormKind, steps: Step[]): Promise<string> {
  for (const step of steps) {
    const fewer = steps.filter((other) => other !== step)
    if ((await fuzzForm(kind, fewer)).faults.length) steps = fewer
  }
  const { faults, log } = await fuzzForm(kind, steps)
  return [...faults, ...log].join('\n')
}
