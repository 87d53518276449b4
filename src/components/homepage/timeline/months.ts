import type { Id } from '@/api/records'
import { serverDate } from '@/utils/serverTime'

export interface TimelineEntry {
  id: Id
  title: string
  picture: string
  /** Text below the title. */
  line: string
  avatars: string[]
  /** Text after the avatars. */
  note: string
  /** Undefined counts as now. */
  date?: Date
}

export interface TimelineMonth {
  /** 1 to 12. */
  month: number
  items: TimelineEntry[]
}

export interface TimelineYear {
  year: number
  months: TimelineMonth[]
}

/** Groups entries by year and month, newest first. Within a month they keep their order. */
export function groupByMonth(entries: TimelineEntry[], now = serverDate()): TimelineYear[] {
  const years = new Map<number, Map<number, TimelineEntry[]>>()
  for (const entry of entries) {
    const date = entry.date ?? now
    const months = years.get(date.getFullYear()) ?? new Map<number, TimelineEntry[]>()
    years.set(date.getFullYear(), months)
    const month = date.getMonth() + 1
    months.set(month, [...(months.get(month) ?? []), entry])
  }
  return newestFirst(years).map(([year, months]) => ({
    year,
    months: newestFirst(months).map(([month, items]) => ({ month, items })),
  }))
}

const newestFirst = <Value>(groups: Map<number, Value>): [number, Value][] =>
  [...groups].sort(([one], [other]) => other - one)
