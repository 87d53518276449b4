import type { Wheel } from '@/platform/elements/WheelPicker.vue'
import { pageTime } from '#shared/activityTime'
import { parseLocalAsUtc } from '#shared/date'
import { DAY_MS } from '#shared/durations'
import { serverDate } from '@/utils/serverTime'

/** Index of the chosen row of each wheel. */
export type WheelRows = readonly number[]

/** Converts between the rows of wheels and values such as "2026-03-05", which sort by time. */
export interface WheelScale {
  wheels(rows: WheelRows): Wheel[]
  /** Rows for a value. If a wheel lacks the value, its first row is selected. */
  rowsOf(text: string): WheelRows
  textOf(rows: WheelRows): string
}

const MINUTES = [0, 10, 20, 30, 40, 50]

const twoDigits = (value: number): string => String(value).padStart(2, '0')
const range = (length: number, first = 0): number[] => Array.from({ length }, (_, i) => first + i)

/** Formats a date as "2026-03-05". */
export function dayText(date: Date): string {
  return [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('-')
}

/** Current time in the phone's time zone, such as "2026-03-05 14:00". */
export const phoneTime = (): string => addMs(0, serverDate())

/** Adds milliseconds to a clock time, such as "2026-03-05 14:00". No time zone applies: every day has 24 hours. */
export const addMs = (ms: number, time: string | Date): string =>
  new Date(parseLocalAsUtc(time).getTime() + ms).toISOString().slice(0, 16).replace('T', ' ')

/** Wheels for year, month and day. The number of days follows the month. */
export function dayScale(yearsBack = 1, yearsAhead = 5, thisYear = serverDate().getFullYear()): WheelScale {
  const years = range(yearsBack + 1 + yearsAhead, thisYear - yearsBack)
  const daysIn = ([year, month]: WheelRows): number => new Date(years[year]!, month! + 1, 0).getDate()
  return {
    wheels: (rows) => [
      { label: '年', rows: years.map((value) => `${value}年`) },
      { label: '月', rows: range(12, 1).map((value) => `${value}月`) },
      { label: '日', rows: range(daysIn(rows), 1).map((value) => `${value}日`) },
    ],
    rowsOf(text) {
      const [year, month, day] = text.split('-').map(Number)
      return [Math.max(0, years.indexOf(year!)), (month || 1) - 1, (day || 1) - 1]
    },
    // The 31st becomes the last day of a shorter month.
    textOf: ([year, month, day]) =>
      [years[year!], twoDigits(month! + 1), twoDigits(Math.min(day! + 1, daysIn([year!, month!])))].join('-'),
  }
}

const SHOWN_DAYS = 90

/**
 * Wheels for day, hour and minute. The days start `daysAhead` days from today, and include those of the
 * `chosen` times.
 */
export function timeScale(daysAhead = 0, now = phoneTime(), chosen: string[] = []): WheelScale {
  const offered = range(SHOWN_DAYS - daysAhead, daysAhead).map((days) =>
    addMs(days * DAY_MS, now).slice(0, 10),
  )
  const chosenDates = chosen.filter(Boolean).map((time) => time.slice(0, 10))
  const dates = [...new Set([...chosenDates, ...offered])].sort()
  return {
    wheels: () => [
      { label: '日期', rows: dates.map((date) => pageTime(date).slice(0, 8)) },
      { label: '时', rows: range(24).map((hour) => `${twoDigits(hour)}点`) },
      { label: '分', rows: MINUTES.map((minute) => `${twoDigits(minute)}分`) },
    ],
    rowsOf(text) {
      const [date, time = ''] = text.split(' ')
      const [hour, minute] = time.split(':').map(Number)
      return [Math.max(0, dates.indexOf(date!)), hour || 0, Math.max(0, MINUTES.indexOf(minute!))]
    },
    textOf: ([date, hour, minute]) => `${dates[date!]} ${twoDigits(hour!)}:${twoDigits(MINUTES[minute!]!)}`,
  }
}
