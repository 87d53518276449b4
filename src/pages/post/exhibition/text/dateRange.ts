/*
 * Finds exhibition dates in free Chinese or English text and normalizes them to "start 至 end".
 * `readDateRange` tries the notations in order, lets each turn its captured groups into two days,
 * and has `rangeOf` check them; an invalid result passes the turn to the next notation. Dates
 * without a year take it from `Years`, whose headline year `headlineYear` can supply. Parts that
 * were guessed are reported, so that a caller can ask the user to check them.
 */
import { DAY_MS } from '#shared/durations'

/** A guessed part of a date range: the year, the last day, or an end in the next year. */
export type Guess = 'year' | 'endDate' | 'endYear'

export interface DateRange {
  /** "2026-03-10 至 2026-03-12" */
  text: string
  /** The matched text. */
  source: string
  /**
   * Empty if the text states both days in full, or if the headline supplied the year.
   */
  guessed: Guess[]
}

/**
 * The month counts from 1, unlike in `Date`.
 */
type Day = [year: number, month: number, day: number]

/** Sources for a missing year. */
interface Years {
  /**
   * Takes precedence over a year derived from `now`.
   */
  headline: number | undefined
  now: Date
}

const MONTHS = 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' ')
/** If a date without a year would be further in the past than this, it belongs to the next year. */
const NEXT_YEAR_AFTER_MS = 30 * DAY_MS
const [MIN_YEAR, MAX_YEAR] = [1990, 2100]

/**
 * Builds a pattern from a short notation: a space allows optional whitespace, and YEAR, MONTH and
 * DAY each capture a number together with its separator. The captures must keep the order that the
 * reader in `NOTATIONS` destructures.
 */
const pattern = (parts: string): RegExp =>
  new RegExp(
    parts
      .replace(/ /g, '\\s*')
      .replace(/YEAR/g, '(?<!\\d)(\\d{4})\\s*[年./-]')
      .replace(/MONTH/g, '(?<!\\d)(\\d{1,2})\\s*[月./-]')
      .replace(/DAY/g, '(\\d{1,2})(?!\\d)(?:\\s*[日号])?')
      .replace(/TO/g, '[-–—―−~〜至到]+'),
    'i',
  )

/**
 * Captures only the first three letters, so "Sept." and "September" both give "sep".
 */
const MONTH_NAME = `\\b(${MONTHS.join('|')})[a-z]*\\.?`
const MONTH_THEN_DAYS = pattern(`${MONTH_NAME} (\\d{1,2}) [-–—―−~〜] (\\d{1,2}),? (\\d{4})`)
const DAYS_THEN_MONTH = pattern(`(?<!\\d)(\\d{1,2}) [-–—―−~〜] (\\d{1,2}) ${MONTH_NAME},? (\\d{4})`)
const TWO_DAYS_WITH_MONTH = pattern(
  `(?<!\\d)(\\d{1,2}) ${MONTH_NAME},? (\\d{4})? [-–—―−~〜] (\\d{1,2}) ${MONTH_NAME},? (\\d{4})`,
)
const TWO_MONTH_NAMES = pattern(`${MONTH_NAME} (\\d{1,2}) [-–—―−~〜] ${MONTH_NAME} (\\d{1,2}),? (\\d{4})`)
const TWO_DATES = pattern('YEAR MONTH DAY TO YEAR MONTH DAY')
const TWO_MONTHS = pattern('YEAR MONTH DAY TO MONTH DAY')
/**
 * The lookahead keeps a month from being read as the last day: in "2026.3.10-4.31", which is
 * invalid as two dates, the 4 is followed by ".3" and doesn't match.
 */
const ONE_MONTH = pattern('YEAR MONTH DAY TO (\\d{1,2})(?!\\d| [月./-] \\d)')
/**
 * The second month is optional: "3月10日-12日" leaves its group undefined, and `guessYear` then uses
 * the first month.
 */
const NO_YEAR = pattern('(?<!\\d)(\\d{1,2}) 月 DAY TO (?:(\\d{1,2}) 月)? DAY')
const NO_YEAR_NUMERIC = pattern('(?<!\\d)(\\d{1,2}) [./] (\\d{1,2}) TO (\\d{1,2}) [./] (\\d{1,2})(?!\\d)')
/**
 * Also matches the start of the longer numeric ranges, so it must come after them in `NOTATIONS`,
 * or they would shrink to one day.
 */
const ONE_DATE = pattern('YEAR MONTH DAY')

/** Notations of a date range. The first valid match counts. */
const NOTATIONS: [RegExp, (found: string[], years: Years) => [Day, Day, ...Guess[]]][] = [
  [
    MONTH_THEN_DAYS,
    ([month, d1, d2, year]) => [dayOf(year, monthOf(month), d1), dayOf(year, monthOf(month), d2)],
  ],
  [TWO_DATES, ([y1, m1, d1, y2, m2, d2]) => [dayOf(y1, m1, d1), dayOf(y2, m2, d2)]],
  [TWO_MONTHS, ([year, m1, d1, m2, d2]) => [dayOf(year, m1, d1), dayOf(year, m2, d2)]],
  [ONE_MONTH, ([year, month, d1, d2]) => [dayOf(year, month, d1), dayOf(year, month, d2)]],
  [NO_YEAR, guessYear],
  [NO_YEAR_NUMERIC, guessYear],
  [ONE_DATE, ([year, month, day]) => [dayOf(year, month, day), dayOf(year, month, day), 'endDate']],
  [
    DAYS_THEN_MONTH,
    ([d1, d2, month, year]) => [dayOf(year, monthOf(month), d1), dayOf(year, monthOf(month), d2)],
  ],
  [
    TWO_DAYS_WITH_MONTH,
    ([d1, m1, y1, d2, m2, y2]) => [dayOf(y1 ?? y2, monthOf(m1), d1), dayOf(y2, monthOf(m2), d2)],
  ],
  [TWO_MONTH_NAMES, ([m1, d1, m2, d2, year]) => [dayOf(year, monthOf(m1), d1), dayOf(year, monthOf(m2), d2)]],
]

/**
 * Joins the sources of the patterns, without their flags, which `DATES` sets again. The three
 * added patterns cover single days that `readDateRange` doesn't read, such as "3月7日" and "March
 * 7".
 */
const ONE_DAY = [
  ...NOTATIONS.map(([notation]) => notation),
  pattern('(?<!\\d)\\d{1,2} 月 DAY'),
  pattern(`(?<!\\d)\\d{1,2} ${MONTH_NAME}(?:,? \\d{4})?`),
  pattern(`${MONTH_NAME} \\d{1,2}(?!\\d)(?:,? \\d{4})?`),
]
  .map(({ source }) => source)
  .join('|')
/** Each date or date range, also without a year, and lists such as "3月7日、3月9日". */
export const DATES = new RegExp(`(?:${ONE_DAY})(?:[、和及与] ?(?:${ONE_DAY}))*[日号]?`, 'gi')

const monthOf = (name: string): number => MONTHS.indexOf(name.toLowerCase()) + 1

const dayOf = (...parts: (string | number)[]): Day => parts.map(Number) as Day

/**
 * Picks the year for a range without one. If now is 1 May 2026, 10 March is 52 days past and moves
 * to 2027, while 10 April is 21 days past and stays in 2026.
 */
function guessYear([m1, d1, m2 = m1, d2]: string[], { headline, now }: Years): [Day, Day, ...Guess[]] {
  if (headline) return [dayOf(headline, m1, d1), dayOf(headline, m2, d2)]

  const thisYear = now.getFullYear()
  const isOver = now.getTime() - new Date(thisYear, Number(m1) - 1, Number(d1)).getTime() > NEXT_YEAR_AFTER_MS
  const year = isOver ? thisYear + 1 : thisYear
  return [dayOf(year, m1, d1), dayOf(year, m2, d2), 'year']
}

/** Finds a date range in a text. A single date is a range of one day. */
export function readDateRange(text: string, years: Years): DateRange | undefined {
  // Removes notes such as "(Tue)", which would separate a day from the rest of its range. `source`
  // is therefore a part of this cleaned text and may differ from the original.
  const plain = text
    .replace(/\([^)]{0,30}\)/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  for (const [notation, read] of NOTATIONS) {
    const found = notation.exec(plain)
    // `slice(1)` drops the whole match and leaves the captured groups.
    const range = found && rangeOf(...read(found.slice(1), years))
    if (range) return { ...range, source: found[0] }
  }
  return undefined
}

function rangeOf(start: Day, end: Day, ...guessed: Guess[]): Omit<DateRange, 'source'> | undefined {
  if (!isDay(start) || !isDay(end)) return
  // Comparing as text works because years have four digits, and months and days are padded to two.
  if (dayText(end) < dayText(start)) {
    // In the same month, as in "3月12日-10日", the order is wrong rather than a turn of the year.
    if (end[1] === start[1]) return
    // "2026-12-30" to "2026-01-02" ends in 2027.
    end = [end[0] + 1, end[1], end[2]]
    guessed.push('endYear')
    // One added year isn't enough if the stated years lie further apart.
    if (dayText(end) < dayText(start)) return
  }
  return { text: `${dayText(start)} 至 ${dayText(end)}`, guessed }
}

function isDay([year, month, day]: Day): boolean {
  const isKnownYear = year >= MIN_YEAR && year <= MAX_YEAR
  // Day 0 of the following month is the last day of this one, so 30 February is rejected.
  return isKnownYear && month >= 1 && month <= 12 && day >= 1 && day <= new Date(year, month, 0).getDate()
}

const dayText = ([year, ...rest]: Day): string =>
  [year, ...rest.map((part) => String(part).padStart(2, '0'))].join('-')

const OTHER_YEAR = /上届|往届|去年|前年|预计|预估|目标|截至|成立于|创建于/
const COUNT_UNIT = /^\s*(平方米|平米|㎡|m2|m²|sqm|人|家|个|吨|元|美元|美金)/i
const CONTEXT_CHARS = 8

/** Finds the year for dates without one, first in the head of the text. Skips "成立于2003" and "2000家". */
export function headlineYear(text: string, head: string): number | undefined {
  // In "上届2024年展商800家，2026年", the word before 2024 rules it out. For 2026, the eight characters
  // before it no longer reach "上届", so it is returned.
  for (const part of [head, text])
    for (const { 0: year, index } of part.matchAll(/(?:19|20)\d\d/g)) {
      const before = part.slice(Math.max(0, index - CONTEXT_CHARS), index)
      const after = part.slice(index + year.length, index + year.length + CONTEXT_CHARS)
      // Digits on either side mean that the match is part of a longer number.
      const isYear = !/\d$/.test(before) && !/^\d/.test(after) && Number(year) >= MIN_YEAR
      if (isYear && !OTHER_YEAR.test(before) && !COUNT_UNIT.test(after)) return Number(year)
    }
  return undefined
}
