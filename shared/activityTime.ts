import { parseLocalAsUtc } from './date'

const WEEKDAYS = '日一二三四五六'

const twoDigits = (value: number): string => String(value).padStart(2, '0')
const dayText = (date: Date): string => `${twoDigits(date.getUTCMonth() + 1)}.${twoDigits(date.getUTCDate())}`
const timeText = (date: Date): string => `${twoDigits(date.getUTCHours())}:${twoDigits(date.getUTCMinutes())}`
const isValidDate = (date: Date): boolean => !isNaN(date.getTime())

/** An activity's time in lists: "周六03.15 14:00". A text that isn't a date stays as it is. */
export const listTime = (value = ''): string => withWeekday(value, '')

/** A time on pages and in forms: "周六 03.15 14:00". */
export const pageTime = (value = ''): string => withWeekday(value, ' ')

function withWeekday(value: string, gap: string): string {
  const date = parseLocalAsUtc(value)
  return isValidDate(date) ? `周${WEEKDAYS[date.getUTCDay()]}${gap}${dayText(date)} ${timeText(date)}` : value
}

/** "周五 06.14 12:30 - 22:30". If the end is on another day, its date is included. */
export function periodTime(start = '', end = '', dash = ' - '): string {
  if (!start || !end) return pageTime(start)

  const [first, last] = [parseLocalAsUtc(start), parseLocalAsUtc(end)]
  if (!isValidDate(last)) return `${pageTime(start)}${dash}${end}`
  const endsOnAnotherDay =
    isValidDate(first) && first.toISOString().slice(0, 10) !== last.toISOString().slice(0, 10)
  return `${pageTime(start)}${dash}${endsOnAnotherDay ? `${dayText(last)} ` : ''}${timeText(last)}`
}
