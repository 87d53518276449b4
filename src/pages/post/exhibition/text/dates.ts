import { DAY_MS } from '#shared/durations'

/** What the user should check: a guessed year or last day, an end in the next year, or several different dates. */
export type Doubt = 'year' | 'endDate' | 'endYear' | 'several'

/** A date or date range in a text. */
export interface FoundDate {
  index: number
  end: number
  /** First and last day in epoch ms. None if the text leaves them open: "2026年5月", "待定". */
  days?: [number, number]
  doubts: Doubt[]
}

interface Day {
  year?: number
  month?: number
  day: number
}

const MONTHS = 'january february march april may june july august september october november december'.split(
  ' ',
)
const MONTH_NAME = `\\b(?:${MONTHS.map((name) => `${name.slice(0, 3)}(?:${name.slice(3)})?`).join('|')}|sept)\\b\\.?`
const YEAR = '(?:19|20)\\d\\d(?!\\d)'
const MONTH = '(?:1[0-2]|0?[1-9])'
const DAY = '(?:3[01]|[12]\\d|0?[1-9])(?!\\d)(?:st|nd|rd|th)?'

/** Notations of a day. The last two, such as "4.9" and "11", only count in a range. */
const NOTATIONS = [
  `${YEAR} ?[年./-]\\s?${MONTH} ?[月./-]\\s?${DAY}`,
  `${MONTH} ?月\\s?${DAY}`,
  `${MONTH_NAME} ?${DAY}(?:,? ?${YEAR})?`,
  `${DAY} ?${MONTH_NAME}(?:,? ?${YEAR})?`,
  `${MONTH}[./]${DAY}(?![.\\d]| ?[%万亿元米折倍㎡])(?:, ?${YEAR})?`,
  `${DAY}(?!\\.\\d| ?号?[馆楼厅门天家个])(?:, ?${YEAR})?`,
]
const DATE = new RegExp(`(?<![\\d.])(?:${NOTATIONS.join('|')})(?: ?[日号號])?`, 'gi')
/** "4.9" alone is a number. */
const DECIMALS = /^\d\d?[./][\d、]+$/

/** Notations of days that aren't known yet. */
const OPEN_NOTATIONS = [
  `${YEAR} ?年 ?${MONTH} ?月(?!\\s?\\d)`,
  `${MONTH} ?月(?:[上中下]旬|底)`,
  `(?<!\\d ?|[a-z] )${MONTH_NAME} ${YEAR}`,
  '待定|另行(?:通知|公告|公布)|以通知为准|(?:to|will) be (?:announced|confirmed|communicated)',
]
const OPEN_DATE = new RegExp(OPEN_NOTATIONS.join('|'), 'gi')

/** Words between the first and the last day, such as "(秋分)至" and "结束时间:". */
const TO =
  /^\s?(?:\([^()\d]{1,12}\) ?)?(?:[-–—―−~〜一至到]+|to|through|until)\s?$|^[^\p{L}\d]*(?:结束|闭[幕展馆]|end)(?:时间|日期| date|[: ])[^\p{L}\d]*$/iu
const EXTENDED_TO = /(?:开幕,?|展[会期]将?)(?:持续|延长)[至到]$/

const ANY_YEAR = /(?<!\d)20\d\d(?!\d)/g
/** A year that isn't part of a date: "2027上海车展". */
const YEAR_ALONE = /(?<!\d)20\d\d(?!\d| ?年 ?\d{1,2} ?月|[./-]\d)/g
const MAX_CHARS_TO_YEAR = 60
/** If a date without a year would be further in the past than this, it belongs to the next year. */
const NEXT_YEAR_AFTER_MS = 30 * DAY_MS
/** A year beside a date isn't its year if the date would be further in the past: "2026年共有600家展商,下届4月9日". */
const OTHER_YEAR_AFTER_MS = 180 * DAY_MS

/** Finds all dates of a text, in order. */
export function datesIn(text: string, now: Date): FoundDate[] {
  const thisYear = now.getFullYear()
  const yearsIn = (part: string, pattern: RegExp): number[] =>
    (part.match(pattern) ?? []).map(Number).filter((year) => year >= thisYear - 1 && year < thisYear + 5)
  const [headline] = yearsIn(text, YEAR_ALONE)
  const latestYear = Math.max(thisYear, yearsIn(text, ANY_YEAR).sort().at(-1) ?? 0)

  const dates: FoundDate[] = [...text.matchAll(OPEN_DATE)].map(({ 0: source, index }) => ({
    index,
    end: index + source.length,
    doubts: [],
  }))
  for (const { index, end, first, last } of rangesIn(text)) {
    const month = first.month ?? last.month
    if (!month || DECIMALS.test(text.slice(index, end))) continue

    const doubts: Doubt[] = first === last ? ['endDate'] : []
    const nearby = yearsIn(text.slice(Math.max(0, index - MAX_CHARS_TO_YEAR), index), YEAR_ALONE).at(-1)
    const isOver = (year: number, ms: number): boolean =>
      now.getTime() - Date.UTC(year, month - 1, first.day) > ms
    let year =
      first.year ?? last.year ?? [nearby, headline].find((year) => year && !isOver(year, OTHER_YEAR_AFTER_MS))
    if (!year) {
      year = isOver(latestYear, NEXT_YEAR_AFTER_MS) ? latestYear + 1 : latestYear
      doubts.unshift('year')
    }
    const endMonth = last.month ?? month
    const isOverNewYear = endMonth < month
    if (isOverNewYear && !last.year) doubts.push('endYear')
    const start = dayMs(first.year ?? (isOverNewYear && last.year ? year - 1 : year), month, first.day)
    const finish = dayMs(last.year ?? (isOverNewYear ? year + 1 : year), endMonth, last.day)
    if (start <= finish) dates.push({ index, end, days: [start, finish], doubts })
  }
  return dates.sort((one, other) => one.index - other.index)
}

function rangesIn(text: string): { index: number; end: number; first: Day; last: Day }[] {
  const ranges: ReturnType<typeof rangesIn> = []
  for (const { 0: source, index } of text.matchAll(DATE)) {
    const day = dayOf(source)
    const end = index + source.length
    const range = ranges.at(-1)
    const between = text.slice(range?.end, index)
    const isOneDay = range?.first === range?.last
    const continues =
      (isOneDay && TO.test(between)) || (between === '、' && !day.month) || EXTENDED_TO.test(between)
    if (range && continues) Object.assign(range, { last: day, end })
    else ranges.push({ index, end, first: day, last: day })
  }
  return ranges
}

function dayOf(source: string): Day {
  const numbers = source.match(/\d+/g)!.map(Number)
  const year = numbers.find((number) => number > 31)
  const [day, month] = numbers.filter((number) => number !== year).reverse()
  const name = MONTHS.findIndex((name) => source.toLowerCase().includes(name.slice(0, 3)))
  return { year, month: name < 0 ? month : name + 1, day }
}

function dayMs(year: number, month: number, day: number): number {
  const ms = Date.UTC(year, month - 1, day)
  return new Date(ms).getUTCDate() === day ? ms : NaN
}
