import type { Id } from '@/api/records'
import { serverDate } from '@/utils/serverTime'

/** Something on a timeline. */
export interface TimelineEntry {
  id: Id
  title: string
  picture: string
  /** Below the title; may be empty. */
  line: string
  avatars: string[]
  /** After the avatars. */
  note: string
  /** Where it stands; undefined for now. */
  date?: Date
}

export interface TimelineMonth {
  /** From 1. */
  month: number
  items: TimelineEntry[]
}

export interface TimelineYear {
  year: number
  months: TimelineMonth[]
}

/** The newest years and months first; within a month the order stays. What has no date counts as now. */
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
