import { parseMoment, timeAgo } from '#shared/date'
import { reactiveNow } from '@/utils/reactiveNow'

/** Relative time of a comment, or its month and day after 30 days. Text that isn't a time stays as it is. */
export function commentTime(written: unknown, now = reactiveNow()): string {
  const date = parseMoment(written)
  if (Number.isNaN(date.getTime())) return String(written ?? '')

  const monthAndDay = [date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, '0'))
  return timeAgo(date, now, 30) ?? monthAndDay.join('-')
}
