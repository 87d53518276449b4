import type { MatchCandidate } from '@/api/chat'

const DEFAULT_SCORE = 60

/** Weighted random choice: a higher match score makes a user more likely. `random` is between 0 and 1. */
export function pickWeighted(users: MatchCandidate[], random = Math.random()): MatchCandidate | undefined {
  const weights = users.map(({ matchScore }) => Math.max(1, matchScore || DEFAULT_SCORE))
  let rest = random * weights.reduce((sum, weight) => sum + weight, 0)
  return users.find((_, i) => (rest -= weights[i]) <= 0) ?? users.at(-1)
}
