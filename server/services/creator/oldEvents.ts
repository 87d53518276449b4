import { setTimeout } from 'node:timers/promises'
import { DAY_MS } from '#shared/durations'
import type { Context } from '../../context'
import { isShifted } from '../../db/seed/shiftDates'

const KEPT_DAYS = 30

/** Events per batch, and the pause after each: years of events are deleted without delaying requests. */
const BATCH_SIZE = 50
const PAUSE_MS = 10

/**
 * Daily job: deletes old events, since the daily statistics have counted them. Only matches are read later. Demo data
 * keeps its events while it is moved to the current date, because its statistics are then counted again.
 */
export async function deleteOldEvents(context: Context): Promise<void> {
  const { db, now } = context
  if (isShifted(context)) return

  const oldest = now() - KEPT_DAYS * DAY_MS
  const next = `SELECT id, at FROM events WHERE id > ? ORDER BY id LIMIT ${BATCH_SIZE}`
  for (let last = 0; ; await setTimeout(PAUSE_MS)) {
    const batch = db.all<{ id: number; at: number }>(next, last)
    if (!batch.some(({ at }) => at < oldest)) return // all later ones are newer
    const end = batch.at(-1)!.id
    const isOld = "id > :last AND id <= :end AND at < :oldest AND kind <> 'match'"
    db.run(`DELETE FROM events WHERE ${isOld}`, { last, end, oldest })
    last = end
  }
}
