import { parseMoment } from '#shared/date'
import { MINUTE_MS } from '#shared/durations'

/** A longer pause between two messages gets a time separator. */
const SEPARATOR_GAP_MS = 5 * MINUTE_MS

const twoDigits = (value: number): string => String(value).padStart(2, '0')

/** "03-07 09:05". Invalid times are returned as text. */
export function formatMessageTime(time: unknown): string {
  const date = parseMoment(time)
  if (isNaN(date.getTime())) return String(time ?? '')
  const [month, day, hours, minutes] = [
    date.getMonth() + 1,
    date.getDate(),
    date.getHours(),
    date.getMinutes(),
  ].map(twoDigits)
  return `${month}-${day} ${hours}:${minutes}`
}

/** True for the first message, and after a pause. */
export function showTimeSeparator(time: unknown, previous: { addtime?: unknown } | undefined): boolean {
  return !previous || parseMoment(time).getTime() - parseMoment(previous.addtime).getTime() > SEPARATOR_GAP_MS
}
