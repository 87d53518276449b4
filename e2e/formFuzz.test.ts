import { expect, test, vi } from 'vitest'
import { type FormKind, forms } from './support/formKinds'
import { starting } from './support/formHarness'
import { type Step, stepsOf } from './support/fuzzSteps'
import { fuzzForm } from './support/fuzzForm'

// Somebody writes on two devices while replies get lost or come late, apps end in the middle, and others change what he
// has. No word may get lost, come back, or get into another text, and who writes alone is asked nothing. Whoever changes
// what forms keep, send or ask takes more of these walks:
//
//   WALKS=200 npx vitest run e2e/formFuzz.test.ts              as many for each form
//   WALKS=200 FIRST=1000 npx vitest run e2e/formFuzz.test.ts   others
const WALKS = Number(process.env.WALKS ?? 9)
const FIRST = Number(process.env.FIRST ?? 0)
const STEPS = 12

await starting
// Nobody waits by the clock, so a walk goes the same way on every machine.
vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })

test.each(Object.entries(forms))('%s: whatever happens on the way, its words stay', async (name, kind) => {
  const numbers = Array.from(
    { length: WALKS },
    (_, walk) => FIRST + walk * 7 + Object.keys(forms).indexOf(name),
  )
  for (const number of numbers) {
    const steps = stepsOf(number, STEPS)
    const { faults } = await fuzzForm(kind, steps)
    if (faults.length) expect.fail(`walk ${number}\n${await shortest(kind, steps)}`)
  }
})

/** What went wrong, told without the steps that don't matter. */
async function shortest(kind: FormKind, steps: Step[]): Promise<string> {
  for (const step of steps) {
    const fewer = steps.filter((other) => other !== step)
    if ((await fuzzForm(kind, fewer)).faults.length) steps = fewer
  }
  const { faults, story } = await fuzzForm(kind, steps)
  return [...faults, ...story].join('\n')
}
