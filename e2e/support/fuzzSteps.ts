/** What may happen in a step, from its first part to its last, and how often it does. */
const PARTS = {
  device: { phone: 6, tablet: 3 },
  /** Done from a list on another device, or by a review. */
  elsewhere: { nothing: 14, 'takes it offline': 1, 'publishes it': 1, 'deletes it': 1 },
  /** Requests that got no reply because they are late. */
  lateRequests: { wait: 1, arrive: 1 },
  opens: { nothing: 3, 'a new form': 3, 'an entry': 4 },
  loading: { works: 5, fails: 1 },
  writes: { 'one character more': 6, 'one character less': 1, 'another text': 1, nothing: 2 },
  taps: { nothing: 2, 存草稿: 4, 发布: 3 },
  saving: { works: 8, 'loses the reply': 6, 'loses the request': 2, 'is late': 3, 'is slow': 4 },
  /** When something newer stands where the form would go. */
  answers: { 用这里的: 2, 保留两份: 2, back: 1 },
  leaves: { nothing: 4, 'the page': 1, 'the app': 2 },
}
type Parts = typeof PARTS

export type Step = { [Part in keyof Parts]: keyof Parts[Part] } & {
  /** From 0 to 1: chooses among the entries. */
  which: number
}

const ALONE: Partial<Step> = { device: 'phone', elsewhere: 'nothing' }

/**
 * The same steps for the same seed. All of them are drawn before the first is taken, so a walk can be taken again without
 * some of them. On every second one somebody writes alone, on one device.
 */
export function stepsOf(seed: number, count: number): Step[] {
  const random = randomFrom(seed)
  const pick = (weights: Record<string, number>): string => {
    const names = Object.entries(weights).flatMap(([name, count]) => Array<string>(count).fill(name))
    return names[Math.floor(random() * names.length)]!
  }
  return Array.from({ length: count }, () => {
    const parts = Object.entries(PARTS).map(([part, weights]) => [part, pick(weights)])
    return { ...Object.fromEntries(parts), which: random(), ...(seed % 2 && ALONE) }
  })
}

/** Numbers from 0 to 1 that are the same on every machine. */
function randomFrom(seed: number): () => number {
  let state = ((seed + 1) * 987_654_321) % 2_147_483_647
  return () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}
