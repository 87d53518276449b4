import type { Context } from '../../context'
import { dayStart } from '../../time'
import { addEvent } from '../content/marks'

const MATCHES_PER_DAY = 10

/** Daily quota: the matches that the user has left today. */
export function matchesLeft({ db, now }: Context, me: number): number {
  const used = db.value<number>(
    "SELECT count(*) FROM events WHERE user_id = ? AND kind = 'match' AND at >= ? AND owner_id IS NULL",
    me,
    dayStart(now()),
  )!
  return Math.max(0, MATCHES_PER_DAY - used)
}

/** Stores one event that counts towards the quota, and one for each person who was proposed. */
export function recordMatch(context: Context, me: number, people: number[]): void {
  addEvent(context, { kind: 'match', user_id: me })
  for (const owner_id of people) addEvent(context, { kind: 'match', user_id: me, owner_id })
}

/** SQL condition: whether a match has proposed the user `other` to ":me", or the other way round. */
export const hasMatched = (other: string): string =>
  `(EXISTS(SELECT 1 FROM events e WHERE e.user_id = :me AND e.kind = 'match' AND e.owner_id = ${other})
    OR EXISTS(SELECT 1 FROM events e WHERE e.user_id = ${other} AND e.kind = 'match' AND e.owner_id = :me))`
