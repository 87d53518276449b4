import { expect, test, vi } from 'vitest'
import { type FormKind, forms } from './support/formKinds'
import { serverReady } from './support/formHarness'
import { type Step, drawSteps } from './support/fuzzSteps'
import { fuzzForm } from './support/fuzzForm'

// Seeded fuzz test: a user fills in forms on one or two devices, while replies are lost or late, apps are closed, and
// others change the entries. No text may get lost, reappear or mix with another one. With one device, and without
// changes by others, there must be no conflict dialog. After changing what forms store, send or ask, try more seeds:
//
//   RUNS=200 npx vitest run e2e/formFuzz.test.ts                   200 runs per form
//   RUNS=200 FIRST_SEED=1000 npx vitest run e2e/formFuzz.test.ts   with other seeds
const RUNS = Number(process.env.RUNS ?? 9)
const FIRST_SEED = Number(process.env.FIRST_SEED ?? 0)
const STEPS_PER_RUN = 12

await serverReady
// With fake timers a seed gives the same run on every machine.
vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })

test.each(Object.entries(forms))(
  '%s: no text is lost, duplicated or mixed up when replies get lost and apps are closed',
  async (name, kind) => {
    const seeds = Array.from(
      { length: RUNS },
      (_, run) => FIRST_SEED + run * 7 + Object.keys(forms).indexOf(name),
    )
    for (const seed of seeds) {
      const steps = drawSteps(seed, STEPS_PER_RUN)
      const { faults } = await fuzzForm(kind, steps)
      if (faults.length) expect.fail(`seed ${seed}\n${await shrink(kind, steps)}`)
    }
  },
)

/** Shrinking: drops the steps that a failure doesn't need. Returns the faults and the log of the remaining ones. */
async function shrink(kind: FormKind, steps: Step[]): Promise<string> {
  for (const step of steps) {
    const fewer = steps.filter((other) => other !== step)
    if ((await fuzzForm(kind, fewer)).faults.length) steps = fewer
  }
  const { faults, log } = await fuzzForm(kind, steps)
  return [...faults, ...log].join('\n')
}
