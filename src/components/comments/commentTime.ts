import { parseSlashDate } from '@/utils/text/date'

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS
const DAY_MS = 24 * HOUR_MS

/** How long ago a comment was written; its date when that is a month or more. Whatever is no time stays as it is. */
export function commentTime(written: unknown, now = Date.now()): string {
  const date = parseSlashDate(String(written ?? '').replaceAll('-', '/'))
  const age = now - date.getTime()
  if (Number.isNaN(age)) return String(written ?? '')

  if (age < MINUTE_MS) return '刚刚'
  if (age < HOUR_MS) return `${Math.floor(age / MINUTE_MS)}分钟前`
  if (age < DAY_MS) return `${Math.floor(age / HOUR_MS)}小时前`
  if (age < 30 * DAY_MS) return `${Math.floor(age / DAY_MS)}天前`
  return [date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, '0')).join('-')
}
