import { type DateRange, type Guess, headlineYear, readDateRange } from './dateRange'
import { categoryHints, type RegionHint, regionHints } from './hints'
import { readAmount, readEdition } from './numbers'
import { withoutOtherDays } from './otherDays'
import {
  EXHIBITION_LABEL_SYNONYMS,
  EXHIBITION_PERIOD_PATTERNS,
  EXHIBITION_SECTION_HEADINGS,
  type LabelKey,
} from './words'
import { serverDate } from '@/utils/serverTime'

export interface AutoFillField {
  value: string
  /** The part of the text that the value comes from. */
  source: string
  /** From 0 to 1. */
  confidence: number
  /** Parts of the date range that the text lacks. */
  guessed?: Guess[]
}

type FieldKey =
  | 'title'
  | 'title2'
  | 'showtime'
  | 'addr'
  | 'zhubancompany'
  | 'period'
  | 'jijie'
  | 'showarea'
  | 'listener'
  | 'partner'

export interface ExhibitionAutoFill {
  fields: Partial<Record<FieldKey, AutoFillField>>
  hints: { regions: RegionHint[]; categories: string[] }
  /** Messages about values that the user should check. */
  warnings: string[]
}

interface Entry {
  value: string
  line: string
  /** The line below `line`. */
  next: string
}

const AMOUNT_CAP = 1_000_000
const MAX_SOURCE_CHARS = 80
const HEAD_LINES = 6
const MAX_TITLE_CHARS = 40

const AREA_UNIT = '(?:平方米|平米|㎡|m²|m2|sqm)'
const NUMBER = '\\d[\\d,.]{0,15}'
const FILLER = '[^\\d%,;。、\\n]'
const ESTIMATE = /预计|上届|往届|去年|上一届/

const GUESS_WARNINGS: Record<Guess, string> = {
  year: '展会时间没写年份，已按最近一届补全，请核对',
  endDate: '只识别到单个日期，结束日已按同一天填，请核对',
  endYear: '结束日期跨年，已按次年补全，请核对',
}

/**
 * Finds the facts of an exhibition in its introduction, in Chinese or English. `now` helps to guess a missing
 * year.
 */
export function parseExhibitionText(input: unknown, options: { now?: Date } = {}): ExhibitionAutoFill {
  const text = normalized(String(input ?? ''))
  const now = options.now instanceof Date ? options.now : serverDate()
  const lines = linesOf(text)
  const entries = labelledLines(lines)
  const head = lines.slice(0, HEAD_LINES)
  const ownDays = withoutOtherDays(text, now)
  const dayLines = linesOf(ownDays)
  const headline = headlineYear(ownDays, dayLines.slice(0, HEAD_LINES).join('\n'))
  const readRange = (part: string): DateRange | undefined => readDateRange(part, { headline, now })
  const warnings: string[] = []

  const found: ExhibitionAutoFill['fields'] = {
    title: titleIn(entries.title, head),
    title2: englishTitleIn(entries.title2, text),
    showtime: timeIn(labelledLines(dayLines).time, ownDays, readRange),
    addr: placeIn(entries, text),
    zhubancompany: organiserIn(entries.zhubancompany, text),
    period: periodIn(entries.period, text),
    jijie: editionIn(entries.jijie, text),
    showarea: areaIn(entries.showarea, text, warnings),
    listener: countIn(VISITORS, entries.listener, text, warnings),
    partner: countIn(EXHIBITORS, entries.partner, text, warnings),
  }
  for (const guess of ['year', 'endDate', 'endYear'] as const)
    if (found.showtime?.guessed?.includes(guess)) warnings.push(GUESS_WARNINGS[guess])
  const areas = entries.showarea.map(({ value }) => readAmount(withoutAreaUnit(value))).filter(Boolean)
  if (new Set(areas).size > 1) warnings.push('文中出现多个展览面积，已取第一个表头值，请核对')

  const fields = Object.fromEntries(Object.entries(found).filter(([, field]) => field))
  const places = [found.title?.value, found.addr?.value].filter(Boolean).join('\n')
  return {
    fields,
    hints: { regions: regionHints(places, text), categories: categoryHints(found.title?.value ?? '', text) },
    warnings,
  }
}

/** Converts full-width characters to ASCII, and removes invisible characters and extra whitespace. */
const normalized = (text: string): string =>
  text
    .replace(/[\uff01-\uff5e]/g, (wide) => String.fromCharCode(wide.charCodeAt(0) - 0xfee0))
    .replace(/[\u200b-\u200d\ufeff]/g, '')
    .replace(/\r\n?/g, '\n')
    .replace(/[ \t\u00a0\u3000]+/g, ' ')
    .replace(/\n{3,}/g, '\n\n')
    .trim()

const linesOf = (text: string): string[] => text.split('\n').flatMap((line) => line.trim() || [])

const LABEL_KEYS = Object.keys(EXHIBITION_LABEL_SYNONYMS) as LabelKey[]
/** "2. ", "二、" or "(二)" */
const ITEM_NUMBER = '(?:\\(?(?:\\d+|[一二三四五六七八九十]{1,3})[.、)] *)?'
const LABELLED = new RegExp(`^${ITEM_NUMBER}[【[]?([^:]{2,14})[】\\]]?\\s*:\\s*(.+)$`)
/** A label alone, as a heading of the next line. */
const HEADING = new RegExp(`^${ITEM_NUMBER}[【[]?([^:]{2,14}?)[】\\]]?\\s*:?$`)

/** Groups lines such as "展会时间: 3月10日" by the field of their label. */
function labelledLines(lines: string[]): Record<LabelKey, Entry[]> {
  const entries = Object.fromEntries(LABEL_KEYS.map((key) => [key, [] as Entry[]])) as Record<
    LabelKey,
    Entry[]
  >
  lines.forEach((line, i) => {
    const next = lines[i + 1] ?? ''
    const [, name, value = ''] = LABELLED.exec(line) ?? []
    const key = name && keyOfLabel(name)
    if (key && value.trim()) entries[key].push({ value: value.trim(), line, next })

    const heading = HEADING.exec(line)?.[1]
    const headingKey = heading && keyOfLabel(heading)
    const isHeading = headingKey && next && !LABELLED.test(next) && !HEADING.test(next)
    if (isHeading) entries[headingKey].push({ value: next, line: next, next: lines[i + 2] ?? '' })
  })
  return entries
}

function keyOfLabel(name: string): LabelKey | undefined {
  const label = name.replace(/[\s【】[\]]/g, '')
  return LABEL_KEYS.find((key) => EXHIBITION_LABEL_SYNONYMS[key].split(' ').includes(label))
}

function fieldOf(value: string, confidence: number, source: string): AutoFillField | undefined {
  const text = value.trim()
  return text ? { value: text, source: source.trim().slice(0, MAX_SOURCE_CHARS), confidence } : undefined
}

const cleanTitle = (text: string): string =>
  text
    .replace(/^[【[《"“]/, '')
    .replace(/["”》\]】]$/, '')
    .replace(/[,。;:\s]+$/, '')
    .trim()

const cleanValue = (text: string): string => text.replace(/^[\s:]+|[\s。;,]+$/g, '').trim()

/** Returns the first entry whose cleaned value has a valid length. */
function entryField(
  entries: Entry[],
  confidence: number,
  clean: (text: string) => string,
  [min, max]: [number, number],
): AutoFillField | undefined {
  const fits = ({ value }: Entry): boolean => clean(value).length >= min && clean(value).length <= max
  const entry = entries.find(fits)
  return entry && fieldOf(clean(entry.value), confidence, entry.line)
}

const TITLE_WORD = /展览会|博览会|交易会|展销会|展会|Expo|EXPO|Fair|Show|Salon|峰会|论坛|展$/

function titleIn(entries: Entry[], head: string[]): AutoFillField | undefined {
  const isTitle = (line: string): boolean => {
    const title = cleanTitle(line)
    const hasTitleLength = title.length >= 6 && title.length <= MAX_TITLE_CHARS
    return (
      hasTitleLength &&
      !title.includes(':') &&
      !EXHIBITION_SECTION_HEADINGS.includes(title) &&
      TITLE_WORD.test(title)
    )
  }
  const line = head.find(isTitle)
  const named = entryField(entries, 0.95, cleanTitle, [1, MAX_TITLE_CHARS])
  return named ?? (line === undefined ? undefined : fieldOf(cleanTitle(line), 0.75, line))
}

const ENGLISH = /\(([A-Za-z][A-Za-z0-9&'’\-,.\s]{6,90})\)/g
const ENGLISH_WORD = /EXPO|FAIR|SHOW|EXHIBITION|SALON|CONGRESS|SUMMIT|CONVENTION/i
const LINE_LABEL = /^[【[]?([^:【】[\]]{2,14})[】\]]?\s*:/

function englishTitleIn(entries: Entry[], text: string): AutoFillField | undefined {
  const named = entries.filter(({ value }) => /[A-Za-z]{3}/.test(cleanTitle(value)))
  const field = entryField(named, 0.9, cleanTitle, [1, 200])
  if (field) return field

  for (const { 0: source, 1: inner, index } of text.matchAll(ENGLISH)) {
    const title = inner.replace(/\s+/g, ' ').trim()
    const line = text.slice(text.lastIndexOf('\n', index) + 1, index).trim()
    const label = LINE_LABEL.exec(line)?.[1]
    const isElsewhere = label && !['title', 'title2'].includes(keyOfLabel(label) ?? '')
    if (title.includes(' ') && ENGLISH_WORD.test(title) && !isElsewhere) return fieldOf(title, 0.7, source)
  }
  return undefined
}

const EVENT_VERB = /举办|举行|召开|开幕|开展|展出/g
/** "将于5月20日": more certain than other dates, such as that of a press conference. */
const ANNOUNCED =
  /(?<!(?:论坛|会议|峰会|仪式|大赛|活动|发布会)[^,;。\n]{0,12})(?:将|拟|(?<!原)定)[于在][^,;。\n]{4,200}/g
const MAX_DATE_CHARS = 30
const UNFINISHED_DATE = /[年月./\-~〜—–―至到]$/

function timeIn(
  entries: Entry[],
  text: string,
  readRange: (text: string) => DateRange | undefined,
): AutoFillField | undefined {
  const timeField = (
    range: DateRange | undefined,
    confidence: number,
    source = range?.source,
  ): AutoFillField | undefined =>
    range && { ...fieldOf(range.text, confidence, source!)!, guessed: range.guessed }

  for (const { value, line, next } of entries) {
    const whole = next && UNFINISHED_DATE.test(value) ? readRange(`${value} ${next}`) : undefined
    const field = timeField(whole ?? readRange(value), 0.92, line)
    if (field) return field
  }
  for (const [clause] of text.matchAll(ANNOUNCED)) {
    const field = timeField(readRange(clause), 0.75)
    if (field) return field
  }
  for (const { index } of text.matchAll(EVENT_VERB)) {
    const field = timeField(readRange(textAround(text, index)), 0.75)
    if (field) return field
  }
  return timeField(readRange(text), 0.6)
}

/** The text around an event verb. A date at its edges is complete. */
function textAround(text: string, index: number): string {
  const start = Math.max(0, index - 60)
  const end = index + 40
  const textBefore = text.slice(Math.max(0, start - MAX_DATE_CHARS), start)
  const textAfter = text.slice(end, end + MAX_DATE_CHARS)
  const [dateBefore] = /[\d年月日号./~–—至到 -]*$/.exec(textBefore)!
  const [dateAfter] = /^[\d年月日号./~–—至到 -]*/.exec(textAfter)!
  return dateBefore + text.slice(start, end) + dateAfter
}

/** Finds a pattern, and returns its first group. */
function phraseField(pattern: RegExp, text: string, confidence: number): AutoFillField | undefined {
  const [source, phrase] = pattern.exec(text) ?? []
  return phrase ? fieldOf(cleanValue(phrase), confidence, source!) : undefined
}

const placeIn = (entries: Record<LabelKey, Entry[]>, text: string): AutoFillField | undefined =>
  entryField(entries.addr, 0.92, cleanValue, [4, 60]) ??
  entryField(entries.venueName, 0.8, cleanValue, [4, 60]) ??
  phraseField(/在\s*([^\n,;。]{4,40}?)\s*(?:举办|举行|召开|开展)/, text, 0.6)

const organiserIn = (entries: Entry[], text: string): AutoFillField | undefined =>
  entryField(entries, 0.92, cleanValue, [3, 40]) ?? phraseField(/由\s*([^\n,;。]{4,40}?)\s*主办/, text, 0.7)

function periodIn([entry]: Entry[], text: string): AutoFillField | undefined {
  const plain = `${entry?.value ?? ''}\n${text}`.replace(/\s/g, '')
  for (const [value, pattern] of EXHIBITION_PERIOD_PATTERNS) {
    const words = pattern.exec(plain)?.[0]
    if (words) return entry ? fieldOf(value, 0.92, entry.value) : fieldOf(value, 0.65, words)
  }
  return undefined
}

const EDITION = /第\s*(\d{1,3}|[一二三四五六七八九十百两零〇]{1,6})\s*届/

function editionIn(entries: Entry[], text: string): AutoFillField | undefined {
  for (const { value, line } of entries) {
    const edition = readEdition(value.replace(/[^\d一二三四五六七八九十百两零〇]/g, ''))
    if (edition) return fieldOf(String(edition), 0.9, line)
  }
  const [source, number = ''] = EDITION.exec(text) ?? []
  const edition = readEdition(number)
  return edition ? fieldOf(String(edition), 0.8, source!) : undefined
}

/** "来自20个国家和地区": no number of companies or people. */
const PLACES = /\d+\s*(?:多|余)?\s*个?(?:国家|地区|省|城市)(?:[和及、]地区)?/g

/** Returns the first labelled amount. Amounts above `AMOUNT_CAP` are skipped with a warning. */
function labelledAmount(entries: Entry[], name: string, warnings: string[]): AutoFillField | undefined {
  for (const { value, line } of entries) {
    const amount = readAmount(value.replace(PLACES, ''))
    if (!amount) continue
    if (amount <= AMOUNT_CAP) return fieldOf(String(amount), 0.9, line)
    warnings.push(`${name}识别值 ${amount} 超出上限，已跳过`)
  }
  return undefined
}

const withoutAreaUnit = (text: string): string => text.replace(new RegExp(AREA_UNIT, 'gi'), '')

const AREA = new RegExp(
  `(?:展会面积|展出面积|展览面积|展示面积|展出总面积)${FILLER}{0,8}(${NUMBER}\\s*[亿万萬]?)\\s*${AREA_UNIT}?`,
  'g',
)
const SIZE_PATTERN = new RegExp(`(?:规模|面积)${FILLER}{0,6}(${NUMBER}\\s*[亿万萬]?)\\s*${AREA_UNIT}`, 'g')
const BUILDING = /场馆|展馆|建筑|占地|展厅/

function areaIn(entries: Entry[], text: string, warnings: string[]): AutoFillField | undefined {
  const plain = entries.map((entry) => ({ ...entry, value: withoutAreaUnit(entry.value) }))
  const isOfBuilding = (index: number): boolean => BUILDING.test(text.slice(Math.max(0, index - 10), index))
  return (
    labelledAmount(plain, '展览面积', warnings) ??
    amountField(text.matchAll(AREA), 0.75) ??
    amountField(
      [...text.matchAll(SIZE_PATTERN)].filter(({ index }) => !isOfBuilding(index)),
      0.65,
    )
  )
}

function amountField(found: Iterable<RegExpExecArray>, confidence: number): AutoFillField | undefined {
  for (const { 0: source, 1: number } of found) {
    const amount = readAmount(number)
    if (amount && amount <= AMOUNT_CAP) return fieldOf(String(amount), confidence, source)
  }
  return undefined
}

interface Counted {
  name: string
  /** For a number after a word such as "观众", and for one before it. */
  patterns: RegExp[]
}

const VISITORS: Counted = {
  name: '观众人数',
  patterns: [
    new RegExp(
      `(?:参展观众|观众人数|专业观众|参观人数|观众数量|参观观众|观众)${FILLER}{0,6}(${NUMBER}\\s*[亿万萬]?)`,
      'g',
    ),
    new RegExp(
      `(?<!\\d)(${NUMBER}\\s*[亿万萬]?)\\s*(?:人次|[名位人])?${FILLER}{0,8}?(?:专业观众|参观观众|观众数量|观众)`,
      'g',
    ),
  ],
}

const EXHIBITORS: Counted = {
  name: '展商数量',
  patterns: [
    new RegExp(`(?:参展企业|参展商|展商)${FILLER}{0,6}(${NUMBER}\\s*[亿万萬]?)`, 'g'),
    new RegExp(`(?<!\\d)(${NUMBER}\\s*[亿万萬]?)\\s*[家个]\\s*${FILLER}{0,8}?(?:参展|展商)`, 'g'),
    new RegExp(`(?<!\\d)(${NUMBER}\\s*[亿万萬]?)\\s*余?家\\s*(?:中外|国内外|海内外)?(?:企业|公司)`, 'g'),
  ],
}

function countIn(
  counted: Counted,
  entries: Entry[],
  text: string,
  warnings: string[],
): AutoFillField | undefined {
  const { name, patterns } = counted
  const plain = text.replace(PLACES, '')
  // Percentages, and the numbers of list items such as "1.", aren't amounts.
  const isPercentage = ({ 0: source, index }: RegExpExecArray): boolean =>
    /^\s*%/.test(plain.slice(index + source.length, index + source.length + 9))

  const isListNumber = ({ 0: source, index }: RegExpExecArray): boolean =>
    /^\d+ ?[.)]\D/.test(source) && /(^|\n) ?$/.test(plain.slice(Math.max(0, index - 2), index))

  const labelled = labelledAmount(entries, name, warnings)
  if (labelled) return labelled

  for (const pattern of patterns) {
    const field = amountField(
      [...plain.matchAll(pattern)].filter((found) => !isPercentage(found) && !isListNumber(found)),
      0.65,
    )
    if (!field) continue
    if (ESTIMATE.test(clauseBefore(plain, plain.indexOf(field.source))))
      warnings.push(`${name}来自「预计 / 上届」表述，请核对`)
    return field
  }
  return undefined
}

/** Returns the last characters before `index` that belong to the same clause. */
const clauseBefore = (text: string, index: number): string =>
  text
    .slice(Math.max(0, index - 12), index)
    .split(/[,;。\n]/)
    .at(-1)!
