// When a ticket admits its holder. One rule serves parties, courses of several days and exhibitions: a check-in counts for
// one day, and the day changes at four in the morning, by the clock of the venue.
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations'
import { dateText, dayEnd, parseTime, type TimeZone } from '../../time'
import { isOver } from './periods'

const DAY_CHANGE = '04:00'

/** A check-in in the last hours of an event counts until its end: a party over four in the morning admits nobody twice. */
const LAST_VISIT_MS = 12 * HOUR_MS

export interface Admission {
  kind: string
  /** Latest check-in. */
  used_at: number | null
  end_at: number | null
  zone: TimeZone
}

function nextDayChange(ms: number, zone: TimeZone): number {
  const changeOn = (day: number): number => parseTime(`${dateText(day, zone)} ${DAY_CHANGE}`, zone)!
  return changeOn(ms) > ms ? changeOn(ms) : changeOn(dayEnd(ms, zone) + 1000) // a day may have 23 hours
}

/** Guests who were checked in before this moment are admitted again on a later day. */
export const lastReentry = ({ end_at, zone }: Pick<Admission, 'end_at' | 'zone'>): number =>
  end_at === null ? Infinity : Math.min(end_at - LAST_VISIT_MS, nextDayChange(end_at - DAY_MS, zone))

/** Until when the latest check-in counts; null if there was none. */
export function usedUntil(ticket: Admission): number | null {
  const { used_at, zone } = ticket
  if (used_at === null) return null
  return used_at < lastReentry(ticket) ? nextDayChange(used_at, zone) : doorEnd(ticket)
}

/** Whether the holder has been let in today. After the event, a used ticket stays used. */
export const isUsed = (ticket: Admission, now: number): boolean =>
  ticket.used_at !== null && ((usedUntil(ticket) ?? 0) > now || isOver(ticket, now))

/** Whether the door will let the holder in, now or on a later day. */
export const admits = (ticket: Admission, now: number): boolean =>
  !isOver({ end_at: doorEnd(ticket) }, now) &&
  (ticket.used_at === null || (usedUntil(ticket) ?? Infinity) < (ticket.end_at ?? Infinity))

/** Until when the door is open. An activity without an end, which is stored as 23:59:59, goes on until the day changes. */
export const doorEnd = ({ kind, end_at, zone }: Admission): number | null =>
  kind === 'signup' && end_at !== null && end_at === dayEnd(end_at, zone)
    ? nextDayChange(end_at, zone)
    : end_at

/**
 * `doorEnd` as an SQL expression, for the order "o" and its event "c". Only an end that stands for none has 59 seconds. Changes
 * to daylight saving time are ignored.
 */
export const DOOR_END = `c.end_at
  + iif(o.kind = 'signup' AND c.end_at % ${MINUTE_MS} = 59000, ${parseInt(DAY_CHANGE) * HOUR_MS}, 0)`
