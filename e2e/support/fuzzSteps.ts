/** The parts of a step, each with its options and their weights. */
const STEP_PARTS = {
  device: { phone: 6, tablet: 3 },
  /** A change from a list on another device, or by a reviewer. */
  elsewhere: { nothing: 14, 'takes it offline': 1, 'publishes it': 1, 'deletes it': 1 },
  /** Whether delayed requests reach the server now. */
  lateRequests: { wait: 1, arrive: 1 },
  opens: { nothing: 3, 'a new form': 3, 'an entry': 4 },
  loading: { works: 5, fails: 1 },
  writes: { 'one character more': 6, 'one character less': 1, 'another text': 1, nothing: 2 },
  taps: { nothing: 2, 存草稿: 4, 发布: 3 },
  saving: { works: 8, 'loses the reply': 6, 'loses the request': 2, 'is late': 3, 'is slow': 4 },
  /** In a conflict dialog: overwrite, keep both or cancel. */
  answers: { 用这里的: 2, 保留两份: 2, back: 1 },
  leaves: { nothing: 4, 'the page': 1, 'the app': 2 },
}
type Parts = typeof STEP_PARTS

export type Step = { [Part in keyof Parts]: keyof Parts[Part] } & {
  /** Position of the entry to open or change in the list of entries, from 0 to 1. */
  which: number
}

const ALONE: Partial<Step> = { device: 'phone', elsewhere: 'nothing' }

/**
 * Draws all steps of a run in advance, so that shrinking can repeat it without some of them. With an odd seed, the user
 * has only one device, and nobody else changes the entries.
 */
export function drawSteps(seed: number, count: number): Step[] {
  const random = randomFrom(seed)
  const pick = (weights: Record<string, number>): string => {
    const names = Object.entries(weights).flatMap(([name, count]) => Array<string>(count).fill(name))
    return names[Math.floor(random() * names.length)]!
  }
  return Array.from({ length: count }, () => {
    const parts = Object.entries(STEP_PARTS).map(([part, weights]) => [part, pick(weights)])
    return { ...Object.fromEntries(parts), which: random(), ...(seed % 2 && ALONE) }
  })
}

/** Seeded random number generator, from 0 to 1. */
function randomFrom(seed: number): () => number {
  let state = ((seed + 1) * 987_654_321) % 2_147_483_647
  return () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}
