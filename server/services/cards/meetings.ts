import { DAY_MS } from '#shared/durations'
import type { Context } from '../../context'
import { dayStart } from '../../time'
import { addEvent } from '../content/marks'

/** After this time, a match may begin with the same people again. */
const REMEMBERED_MS = 90 * DAY_MS

/**
 * Records that a match result has shown this person to the user. A match finds several people, but only those shown
 * count as met. Does nothing if no match has found them, or if it was recorded today.
 */
export function recordMeeting(context: Context, me: number, other: number): void {
  const { db, now } = context
  const wasFound = "SELECT 1 FROM events WHERE user_id = ? AND kind = 'match' AND owner_id = ?"
  const metAt = lastMeetings(context, me).get(other) ?? 0
  if (db.value(wasFound, me, other) && metAt < dayStart(now()))
    addEvent(context, { kind: 'met', user_id: me, owner_id: other })
}

/** The people whom the user has met, with the time of the last meeting. */
export function lastMeetings({ db, now }: Context, me: number): Map<number, number> {
  const meetings = db.all<{ owner_id: number; at: number }>(
    "SELECT owner_id, max(at) AS at FROM events WHERE user_id = ? AND kind = 'met' AND at > ? GROUP BY owner_id",
    me,
    now() - REMEMBERED_MS,
  )
  return new Map(meetings.map(({ owner_id, at }) => [owner_id, at]))
}
