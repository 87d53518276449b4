import { DAY_MS, HOUR_MS } from '#shared/durations'

/**
 * By whose clocks something begins and ends, such as "Europe/Berlin"; null for China's. Everybody reads the time that the
 * clocks at its place show, so the same words are another moment elsewhere.
 */
export type TimeZone = string | null

const formatters = new Map<TimeZone, Intl.DateTimeFormat>()

/** One for each zone: to make it takes long. Wherever the server stands, what has no zone is China's time. */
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

/** Reads "YYYY-MM-DD", also with " HH:mm" or " HH:mm:ss" behind it; null for no time, or one of another age. */
export function parseTime(text: string, zone: TimeZone = null): number | null {
  const [, date, time = '00:00', seconds = ':00'] =
    /^((?:19|2\d)\d\d-\d\d-\d\d)(?:[ T](\d\d:\d\d)(:\d\d)?)?/.exec(text.trim().replaceAll('/', '-')) ?? []
  const asUtc = Date.parse(`${date}T${time}${seconds}Z`)
  if (Number.isNaN(asUtc)) return null

  const offset = (ms: number) => Date.parse(`${formatterOf(zone).format(ms).replace(' ', 'T')}Z`) - ms
  const [before, after] = [offset(asUtc - DAY_MS), offset(asUtc + DAY_MS)]
  const [early, late] = [asUtc - before, asUtc - after]
  if (offset(early) === before) return early // also the first of an hour that comes twice
  return offset(late) === after ? late : early - (asUtc % HOUR_MS) // one that never comes ends as it begins
}

/** The moment at which the clocks of `to` show what those of `from` show at `ms`. */
export const keepWallTime = (ms: number | null, from: TimeZone, to: TimeZone): number | null =>
  from === to ? ms : parseTime(timeText(ms, from), to)

/** The number of the day in which `ms` lies, as the tables of figures count them. */
export const dayOf = (ms: number): number => Date.parse(dateText(ms)) / DAY_MS

/** Such a day as "03-05". */
export const dayLabel = (day: number): string => new Date(day * DAY_MS).toISOString().slice(5, 10)

/** Midnight of the day in which `ms` lies. */
export const dayStart = (ms: number): number => parseTime(dateText(ms)) ?? ms
