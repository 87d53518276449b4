import { DAY_MS, HOUR_MS } from '#shared/durations'

/**
 * IANA time zone in which an event takes place, such as "Europe/Berlin"; null for China's. Event times are local
 * times: the same text is another moment in another zone.
 */
export type TimeZone = string | null

const formatters = new Map<TimeZone, Intl.DateTimeFormat>()

/** Cached, since creating a formatter is slow. Null is China's time, wherever the server runs. */
function formatterOf(zone: TimeZone): Intl.DateTimeFormat {
  const formatter =
    formatters.get(zone) ??
    new Intl.DateTimeFormat('sv-SE', {
      timeZone: zone ?? 'Asia/Shanghai',
      dateStyle: 'short',
      timeStyle: 'medium',
    })
  formatters.set(zone, formatter)
  return formatter
}

/** Epoch ms as "YYYY-MM-DD HH:mm:ss"; "" for none. */
export const timeText = (ms: number | null | undefined, zone: TimeZone = null): string =>
  ms ? formatterOf(zone).format(ms) : ''

export const dateText = (ms: number | null | undefined, zone: TimeZone = null): string =>
  timeText(ms, zone).slice(0, 10)

/** Parses "YYYY-MM-DD", optionally with " HH:mm" or " HH:mm:ss". Returns null if invalid or before 1900. */
export function parseTime(text: string, zone: TimeZone = null): number | null {
  const [, date, time = '00:00', seconds = ':00'] =
    /^((?:19|2\d)\d\d-\d\d-\d\d)(?:[ T](\d\d:\d\d)(:\d\d)?)?/.exec(text.trim().replaceAll('/', '-')) ?? []
  const asUtc = Date.parse(`${date}T${time}${seconds}Z`)
  if (Number.isNaN(asUtc)) return null

  const offset = (ms: number) => Date.parse(`${formatterOf(zone).format(ms).replace(' ', 'T')}Z`) - ms
  const [before, after] = [offset(asUtc - DAY_MS), offset(asUtc + DAY_MS)]
  const [early, late] = [asUtc - before, asUtc - after]
  if (offset(early) === before) return early // in a repeated hour, the first occurrence
  return offset(late) === after ? late : early - (asUtc % HOUR_MS) // a skipped time: the moment of the change
}

/** The moment when clocks in `to` show the time that clocks in `from` show at `ms`. */
export const keepWallTime = (ms: number | null, from: TimeZone, to: TimeZone): number | null =>
  from === to ? ms : parseTime(timeText(ms, from), to)

/** Days from 1970 to `ms` in China's time: the day numbers of the statistics tables. */
export const dayOf = (ms: number): number => Date.parse(dateText(ms)) / DAY_MS

/** A day number as "03-05". */
export const dayLabel = (day: number): string => new Date(day * DAY_MS).toISOString().slice(5, 10)

/** The last second of the day on which `ms` lies, by the clock of the zone. */
export const dayEnd = (ms: number, zone: TimeZone = null): number =>
  parseTime(`${dateText(ms, zone)} 23:59:59`, zone) ?? ms

export const dayStart = (ms: number): number => parseTime(dateText(ms)) ?? ms
