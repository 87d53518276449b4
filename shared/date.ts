import { DAY_MS, HOUR_MS, MINUTE_MS } from './durations'

const ZONE_SUFFIX = /(?:Z|[+-]\d\d:?\d\d)$/i
const ZONED_TIME = /^(\d{4}-\d\d-\d\d)[T ](\d\d:\d\d(?::\d\d(?:\.\d+)?)?)(?:Z|([+-]\d\d):?(\d\d))$/i
const DATE = /(\d{4})\s*[-/.年]\s*(\d{1,2})(?:\s*[-/.月]\s*(\d{1,2}))?/
const TIME = /(\d{1,2}):(\d\d)(?::(\d\d))?/

/** Local time without a time zone: year, month from 0, day, hours, minutes, seconds. */
type WallTime = [number, number, number, number, number, number]

/** Offset from UTC, all year round. */
const CHINA_OFFSET_MS = 8 * HOUR_MS

/**
 * Parses the server's time formats: epoch seconds or milliseconds (also as text), ISO 8601, "2024-05-01 10:00",
 * "2024年5月". A text without a time zone is read as the phone's local time. Returns an invalid date for other texts.
 */
export function parseDate(value: unknown): Date {
  const time = readTime(value)
  return Array.isArray(time) ? new Date(...time) : time
}

/**
 * Like `parseDate`, but the result has the local time in its UTC fields. Use it to show a venue's local time: the local
 * fields can't hold the hour that the phone's time zone skips when daylight saving time starts.
 */
export function parseLocalAsUtc(value: unknown): Date {
  const time = readTime(value)
  return new Date(
    Array.isArray(time) ? Date.UTC(...time) : time.getTime() - time.getTimezoneOffset() * MINUTE_MS,
  )
}

/**
 * `parseDate` for timestamps, such as a message's: a text without a time zone is read as China's time, wherever the
 * phone is. To show the dates of an exhibition, use `parseDate`: they are the same in every time zone.
 */
export function parseMoment(value: unknown): Date {
  const time = readTime(value)
  return Array.isArray(time) ? new Date(Date.UTC(...time) - CHINA_OFFSET_MS) : time
}

/**
 * An event's time in epoch ms: the server's `moment`, such as `startAt`. A record stored by an earlier app version has
 * only `text`, which is read as China's time.
 */
export const momentOf = (moment: number | null | undefined, text?: string): number =>
  moment ?? parseMoment(text).getTime()

function readTime(value: unknown): Date | WallTime {
  if (value instanceof Date) return value
  if (typeof value === 'number') return fromEpoch(value)

  const text = String(value ?? '').trim()
  if (/^(\d{10}|\d{13})$/.test(text)) return fromEpoch(Number(text))

  const instant = readZonedTime(text)
  if (!isNaN(instant.getTime())) return instant

  return readWallTime(text) ?? new Date(NaN)
}

/** `parseDate` in milliseconds; NaN for an unreadable value. */
export function toTimestamp(value: unknown): number {
  return parseDate(value).getTime()
}

/** Up to ten digits are seconds, more are milliseconds. */
function fromEpoch(value: number): Date {
  return new Date(Math.abs(value) < 1e10 ? value * 1000 : value)
}

function readZonedTime(text: string): Date {
  const [, date, time, hours, minutes] = ZONED_TIME.exec(text) ?? []
  return new Date(date ? `${date}T${time}${hours ? `${hours}:${minutes}` : 'Z'}` : NaN)
}

/** Parses the numbers itself: `new Date` reads "2024-05-01" as midnight in UTC, and "05-03" as a day in 2001. */
function readWallTime(text: string): WallTime | undefined {
  const [, year, month, day = 1] = DATE.exec(text) ?? []
  if (!year) return undefined

  const [, hour = 0, minute = 0, second = 0] = TIME.exec(text.replace(ZONE_SUFFIX, '')) ?? []
  return [+year, +month - 1, +day, +hour, +minute, +second]
}

/** Days from 1970 to `ms` in China's time, to tell whether two times are on the same day. */
export const dayInChina = (ms: number): number => Math.floor((ms + CHINA_OFFSET_MS) / DAY_MS)

/** Whether a day, such as "2026-03-05", has ended in China; false if the text is unreadable. */
export const isDayOver = (day: string | undefined, now: number): boolean =>
  parseMoment(day).getTime() + DAY_MS <= now

/** Relative time, such as "3小时前"; undefined after `maxDays`. A time in the future counts as "刚刚". */
export function timeAgo(date: Date, now: number, maxDays: number): string | undefined {
  const age = now - date.getTime()
  if (age < MINUTE_MS) return '刚刚'
  if (age < HOUR_MS) return `${Math.floor(age / MINUTE_MS)}分钟前`
  if (age < DAY_MS) return `${Math.floor(age / HOUR_MS)}小时前`
  return age < maxDays * DAY_MS ? `${Math.floor(age / DAY_MS)}天前` : undefined
}

/**
 * The date line of an exhibition's card: "2024年5月1日-5月3日", or "2024年5月1日 星期三" for a single day.
 * `range` ("2024-05-01 至 2024-05-03") fills in a missing start or end.
 */
export function formatDateRange(start?: string | null, end?: string | null, range?: string | null): string {
  const [rangeStart, rangeEnd] = (range ?? '').split(/[至到~—–]/).filter((piece) => piece.trim())
  const first = parseDate(start?.trim() || rangeStart)
  const last = parseDate(end?.trim() || rangeEnd)
  if (isNaN(first.getTime())) return ''

  const head = `${first.getFullYear()}年${monthAndDay(first)}`
  if (isNaN(last.getTime()) || last.toDateString() === first.toDateString())
    return `${head} 星期${'日一二三四五六'[first.getDay()]}`

  const sameYear = last.getFullYear() === first.getFullYear()
  return `${head}-${sameYear ? '' : `${last.getFullYear()}年`}${monthAndDay(last)}`
}

function monthAndDay(date: Date): string {
  return `${date.getMonth() + 1}月${date.getDate()}日`
}
