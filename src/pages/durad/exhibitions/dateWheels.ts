import type { Wheel } from '@/platform/elements/WheelPicker.vue'

const YEARS_BACK = 1
const YEARS_AHEAD = 5

/** The indexes of the year, the month and the day on their wheels. */
export type WheelDate = readonly number[]

export const pickableYears = (thisYear: number): number[] =>
  Array.from({ length: YEARS_BACK + 1 + YEARS_AHEAD }, (_, i) => thisYear - YEARS_BACK + i)

/** The days follow the year and the month that are chosen. */
export function dateWheels(years: number[], [year, month]: WheelDate): Wheel[] {
  const numbers = (count: number): number[] => Array.from({ length: count }, (_, i) => i + 1)
  return [
    { label: '年', rows: years.map((value) => `${value}年`) },
    { label: '月', rows: numbers(12).map((value) => `${value}月`) },
    { label: '日', rows: numbers(daysIn(years[year], month)).map((value) => `${value}日`) },
  ]
}

/** "2026-03-05" on the wheels; today when it is no date. */
export function wheelsOf(date: string, years: number[], today = new Date()): WheelDate {
  const [year, month, day] = date.split('-').map(Number)
  const parsed = new Date(year, month - 1, day)
  const isDate = parsed.getMonth() === month - 1 && parsed.getDate() === day
  const shown = isDate ? parsed : today
  const yearIndex = Math.max(0, years.indexOf(shown.getFullYear()))
  return keptInMonth([yearIndex, shown.getMonth(), shown.getDate() - 1], years)
}

/** The 31st of a month turns into the last day of a shorter one. */
export function keptInMonth([year, month, day]: WheelDate, years: number[]): WheelDate {
  return [year, month, Math.min(day, daysIn(years[year], month) - 1)]
}

export function dateOf(wheels: WheelDate, years: number[]): string {
  const [year, month, day] = keptInMonth(wheels, years)
  const twoDigits = (index: number): string => String(index + 1).padStart(2, '0')
  return `${years[year]}-${twoDigits(month)}-${twoDigits(day)}`
}

const daysIn = (year: number, month: number): number => new Date(year, month + 1, 0).getDate()
