/*
 * Reads the facts of an exhibition out of free text and returns them as fields, hints and
 * warnings. The text is normalised first, since later patterns expect ASCII punctuation, then
 * split into lines, whose labelled values are grouped by field. Apart from the dates, which come
 * from showtimeIn, the finders prefer labelled entries and fall back to unlabelled text with a
 * lower confidence. A finder without a result returns undefined, and its key is dropped at the
 * end. Warnings gather in one array while the finders run.
 */
import type { Doubt } from './dates'
import { categoryHints, type RegionHint, regionHints } from './hints'
import { readAmount, readEdition } from './numbers'
import { showtimeIn } from './showtime'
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
  /** What the user should check about the dates. */
  guessed?: Doubt[]
}

/**
 * The label key venueName has no field of its own here; its entries are a second choice for addr.
 */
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

/** A doubt about a field, which the user should check. */
export interface AutoFillWarning {
  field: FieldKey
  text: string
}

export interface ExhibitionAutoFill {
  fields: Partial<Record<FieldKey, AutoFillField>>
  hints: { regions: RegionHint[]; categories: string[] }
  warnings: AutoFillWarning[]
}

interface Entry {
  value: string
  line: string
}

type Warn = (text: string) => void

/**
 * Inclusive limit for areas and counts. Above it, a labelled amount is reported, while one in
 * running text is passed over silently.
 */
const AMOUNT_CAP = 1_000_000
const MAX_SOURCE_CHARS = 80
const HEAD_LINES = 6
const MAX_TITLE_CHARS = 40

const AREA_UNIT = '(?:平方米|平米|㎡|m²|m2|sqm)'
const NUMBER = '\\d[\\d,.]{0,15}'
/**
 * What may stand between a word and its number. Digits, commas and clause ends are excluded, so
 * that a word can't claim a number of the next clause.
 */
const FILLER = '[^\\d%,;。、\\n]'
const ESTIMATE = /预计|上届|往届|去年|上一届/

const SHOWTIME_WARNINGS: Record<Doubt, string> = {
  year: '展会时间没写年份，已按最近一届补全，请核对',
  endDate: '只识别到单个日期，结束日已按同一天填，请核对',
  endYear: '结束日期跨年，已按次年补全，请核对',
  several: '文中出现多个展会时间，请核对',
}

/**
 * Finds the facts of an exhibition in its introduction, in Chinese or English. `now` helps to guess a missing
 * year.
 */
export function parseExhibitionText(input: unknown, options: { now?: Date } = {}): ExhibitionAutoFill {
  // Null and undefined count as empty text. Links are removed before full-width characters are
  // converted: a wide comma right after a link ends it, but as an ASCII comma it would be removed
  // with the link. The conversion subtracts 0xfee0, so "：" (0xff1a) becomes ":" (0x3a). "。", "、"
  // and "【】" lie outside its range and stay as they are.
  const text = normalized(String(input ?? ''))
  const now = options.now instanceof Date ? options.now : serverDate()
  const lines = linesOf(text)
  const entries = labelledLines(lines)
  const head = lines.slice(0, HEAD_LINES)
  const warnings: AutoFillWarning[] = []
  const warnAbout =
    (field: FieldKey): Warn =>
    (text) =>
      warnings.push({ field, text })

  // The order of these calls fixes the order of the warnings: area, visitors, exhibitors. Those
  // about dates and differing areas follow.
  const found: ExhibitionAutoFill['fields'] = {
    title: titleIn(entries.title, head),
    title2: englishTitleIn(entries.title2, text),
    showtime: showtimeIn(text, now),
    addr: placeIn(entries, text),
    zhubancompany: organiserIn(entries.zhubancompany, text),
    period: periodIn(entries.period, text),
    jijie: editionIn(entries.jijie, text),
    showarea: areaIn(entries.showarea, text, warnAbout('showarea')),
    listener: countIn(VISITORS, entries.listener, text, warnAbout('listener')),
    partner: countIn(EXHIBITORS, entries.partner, text, warnAbout('partner')),
  }
  for (const doubt of found.showtime?.guessed ?? []) warnAbout('showtime')(SHOWTIME_WARNINGS[doubt])
  // Equal areas on several lines collapse in the set and raise nothing; 3万 and 5万 give 30000 and
  // 50000, hence a warning.
  const areas = entries.showarea.map(({ value }) => readAmount(withoutAreaUnit(value))).filter(Boolean)
  if (new Set(areas).size > 1) warnAbout('showarea')('文中出现多个展览面积，已取第一个表头值，请核对')

  const fields = Object.fromEntries(Object.entries(found).filter(([, field]) => field))
  const places = [found.title?.value, found.addr?.value].filter(Boolean).join('\n')
  return {
    fields,
    hints: { regions: regionHints(places, text), categories: categoryHints(found.title?.value ?? '', text) },
    warnings,
  }
}

/** Converts full-width characters to ASCII, and removes addresses of links, invisible characters and extra whitespace. */
const normalized = (text: string): string =>
  text
    .replace(/https?:\/\/[!-~]+/gi, '')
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
/**
 * The name ends at the first colon or closing bracket: "2、展会时间:12月28日至1月3日" gives the name 展会时间,
 * and "观众入场时间:9:00" keeps its second colon in the value.
 */
const LABELLED = new RegExp(`^${ITEM_NUMBER}[【[]?([^:】\\]]{2,14})(?:[】\\]]\\s*:?|:)\\s*(.+)$`)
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
    if (key && value.trim()) entries[key].push({ value: value.trim(), line })

    const heading = HEADING.exec(line)?.[1]
    const headingKey = heading && keyOfLabel(heading)
    // A next line that looks like a label itself isn't taken as the value, since headings may
    // follow one another. Any line of 2 to 14 characters without a colon has that shape.
    const isHeading = headingKey && next && !LABELLED.test(next) && !HEADING.test(next)
    if (isHeading) entries[headingKey].push({ value: next, line: next })
  })
  return entries
}

function keyOfLabel(name: string): LabelKey | undefined {
  const label = name.replace(/[\s【】[\]]/g, '')
  // The whole label has to equal a synonym. A partial match could take "观众入场时间" for a number of
  // visitors. If two keys share a synonym, the first key wins.
  return LABEL_KEYS.find((key) => EXHIBITION_LABEL_SYNONYMS[key].split(' ').includes(label))
}

/**
 * Blank values give undefined, so callers can chain attempts with ??.
 */
function fieldOf(value: string, confidence: number, source: string): AutoFillField | undefined {
  const text = value.trim()
  return text ? { value: text, source: source.trim().slice(0, MAX_SOURCE_CHARS), confidence } : undefined
}

/**
 * A bracketed note at the start is removed only if more text follows. For "【2027贵阳辣椒博览会】" nothing
 * does, so just the two brackets go and the name stays. The lookbehind lets a run of punctuation
 * match only from its start, so a long run isn't tried again from each character.
 */
const cleanTitle = (text: string): string =>
  text
    .replace(/^【[^】]*】(?=.)|^\[[^\]]*\](?=.)|^[【[《"“]/, '') // "【邀请函】2027…"
    .replace(/["”》\]】]$/, '')
    .replace(/(?<![,。;:\s])[,。;:\s]+$/, '')
    .trim()

/**
 * Brackets stay, unlike in titles, since an address such as "国家会展中心(上海)" may end with one.
 */
const cleanValue = (text: string): string => text.replace(/^[\s:]+|(?<![\s。;,])[\s。;,]+$/g, '').trim()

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

/**
 * A bare 展 counts only at the end: "深圳国际电池储能展 展位火热预订中!" is no title.
 */
const TITLE_WORD = /展览会|博览会|交易会|展销会|展会|Expo|EXPO|Fair|Show|Salon|峰会|论坛|展$/

function titleIn(entries: Entry[], head: string[]): AutoFillField | undefined {
  const isTitle = (line: string): boolean => {
    const title = cleanTitle(line)
    // The lower limit keeps out headings such as "展会亮点", which contains a title word but has only
    // 4 characters.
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
    // Behind a label such as 主办单位, an English name in brackets belongs to the organiser. An
    // unknown label rules the bracket out, too.
    const isElsewhere = label && !['title', 'title2'].includes(keyOfLabel(label) ?? '')
    if (title.includes(' ') && ENGLISH_WORD.test(title) && !isElsewhere) return fieldOf(title, 0.7, source)
  }
  return undefined
}

/** Finds a pattern, and returns its first group. */
function phraseField(pattern: RegExp, text: string, confidence: number): AutoFillField | undefined {
  const [source, phrase] = pattern.exec(text) ?? []
  return phrase ? fieldOf(cleanValue(phrase), confidence, source!) : undefined
}

/**
 * Each step is less certain than the one before and runs only if that gave nothing of fitting
 * length. The lazy group stops at the first verb: "在珠江会展城A区1-4号馆举办" gives "珠江会展城A区1-4号馆".
 */
const placeIn = (entries: Record<LabelKey, Entry[]>, text: string): AutoFillField | undefined =>
  entryField(entries.addr, 0.92, cleanValue, [4, 60]) ??
  entryField(entries.venueName, 0.8, cleanValue, [4, 60]) ??
  phraseField(/在\s*([^\n,;。]{4,40}?)\s*(?:举办|举行|召开|开展)/, text, 0.6)

const organiserIn = (entries: Entry[], text: string): AutoFillField | undefined =>
  entryField(entries, 0.92, cleanValue, [3, 40]) ?? phraseField(/由\s*([^\n,;。]{4,40}?)\s*主办/, text, 0.7)

function periodIn([entry]: Entry[], text: string): AutoFillField | undefined {
  const plain = `${entry?.value ?? ''}\n${text}`.replace(/\s/g, '')
  // The order of the patterns decides, not the position of the words in the text.
  for (const [value, pattern] of EXHIBITION_PERIOD_PATTERNS) {
    const words = pattern.exec(plain)?.[0]
    if (words) return entry ? fieldOf(value, 0.92, entry.value) : fieldOf(value, 0.65, words)
  }
  return undefined
}

const EDITION = /第\s*(\d{1,3}|[一二三四五六七八九十百两零〇]{1,6})\s*届/

function editionIn(entries: Entry[], text: string): AutoFillField | undefined {
  for (const { value, line } of entries) {
    // Keeps the numerals alone, so "第九届" becomes "九" and then 9. Several numbers in one value run
    // together; if that exceeds 200, readEdition rejects it and the next entry is tried.
    const edition = readEdition(value.replace(/[^\d一二三四五六七八九十百两零〇]/g, ''))
    if (edition) return fieldOf(String(edition), 0.9, line)
  }
  const [source, number = ''] = EDITION.exec(text) ?? []
  const edition = readEdition(number)
  return edition ? fieldOf(String(edition), 0.8, source!) : undefined
}

/** Numbers that don't count companies or people: "20个国家和地区", "30%", "5月20日", "9:00", "50元", "2027西部", "1. ". */
const OTHER_NUMBERS =
  /(?<!\d)(?:\d{1,3} ?[多余]? ?个?(?:国家|地区|省|城市)(?:[和及、]地区)?|[\d.]{1,9} ?[%年月日号天点岁元]|\d{1,2}:\d\d|20\d\d(?:[./-]\d{1,2}){2}|20[23]\d(?= ?(?![亿万萬余多家个名位人])\p{Script=Han})|(?<=^ ?)\d+ ?[.)](?!\d))/gmu

/** Returns the first labelled amount. Amounts above `AMOUNT_CAP` are skipped with a warning. */
function labelledAmount(entries: Entry[], name: string, warn: Warn): AutoFillField | undefined {
  for (const { value, line } of entries) {
    // In "20个国家和地区1500家企业", the first number counts countries; with it removed, readAmount finds
    // 1500.
    const amount = readAmount(value.replace(OTHER_NUMBERS, ''))
    if (!amount) continue
    if (amount <= AMOUNT_CAP) return fieldOf(String(amount), 0.9, line)
    warn(`${name}识别值 ${amount} 超出上限，已跳过`)
  }
  return undefined
}

const withoutAreaUnit = (text: string): string => text.replace(new RegExp(AREA_UNIT, 'gi'), '')

/**
 * The unit is optional, as these words name the exhibition's area by themselves; the broader words
 * of SIZE_PATTERN need one. Both patterns are global but used with matchAll alone, which works on
 * a copy, so no position carries over between calls.
 */
const AREA = new RegExp(
  `(?:展会面积|展出面积|展览面积|展示面积|展出总面积)${FILLER}{0,8}(${NUMBER}\\s*[亿万萬]?)\\s*${AREA_UNIT}?`,
  'g',
)
const SIZE_PATTERN = new RegExp(`(?:规模|面积)${FILLER}{0,6}(${NUMBER}\\s*[亿万萬]?)\\s*${AREA_UNIT}`, 'g')
const BUILDING = /场馆|展馆|建筑|占地|展厅/

function areaIn(entries: Entry[], text: string, warn: Warn): AutoFillField | undefined {
  // Without this, the 2 of "m2" could be read as the amount where no number is given. `line` keeps
  // its unit, since it is quoted as the source.
  const plain = entries.map((entry) => ({ ...entry, value: withoutAreaUnit(entry.value) }))
  // In "场馆面积5万平方米", the match starts at 面积, and the 场馆 before it rules the amount out.
  const isOfBuilding = (index: number): boolean => BUILDING.test(text.slice(Math.max(0, index - 10), index))
  return (
    labelledAmount(plain, '展览面积', warn) ??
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

/**
 * Pattern of a whole number: the lookahead keeps it from being tried again with fewer digits if the rest doesn't match. It has to
 * be the first group of its pattern, because of the "\1".
 */
const WHOLE_NUMBER = '(?=(\\d(?:[\\d,.]{0,14}\\d)?(?:\\s*[亿万萬])?))\\1'
/** A few characters of the same phrase. */
const SAME_PHRASE = '[^\\d%,;。、\\s和及与]{0,4}'

interface Counted {
  name: string
  /** For a number after a word such as "观众", and for one before it. */
  patterns: RegExp[]
}

/**
 * The pattern for a number after the word is tried first. In "45000名观众 900家展商" it meets 900, but
 * the 家 behind it rules that out, and the whole number can't shrink to 90. The second pattern then
 * finds 45000.
 */
const VISITORS: Counted = {
  name: '观众人数',
  patterns: [
    // "观众和900家展商" counts exhibitors, but after a blank, "家具" or "家电" may begin.
    new RegExp(
      `(?:参展观众|观众人数|专业观众|参观人数|观众数量|参观观众|观众)${FILLER}{0,6}${WHOLE_NUMBER}(?![多余]?家| 家(?![具居电用]))`,
      'g',
    ),
    new RegExp(
      `(?<!\\d)(${NUMBER}\\s*[亿万萬]?)\\s*(?:人次|[名位人])?${FILLER}{0,8}?(?:专业观众|参观观众|观众数量|观众)`,
      'g',
    ),
  ],
}

/**
 * In "900家展商 45000名观众", the 900家 before 展商 stops the first pattern, and the second takes 900. The
 * third finds companies without a word for exhibitors, as in "1500家企业".
 */
const EXHIBITORS: Counted = {
  name: '展商数量',
  patterns: [
    // In "900家展商 45000名观众", the first number counts the exhibitors.
    new RegExp(
      `(?<!\\d[万多余+ ]{0,3}家${SAME_PHRASE})(?:参展企业|参展商|展商)${FILLER}{0,6}${WHOLE_NUMBER}(?![名位人]次?${SAME_PHRASE}观众)`,
      'g',
    ),
    new RegExp(`(?<!\\d)(${NUMBER}\\s*[亿万萬]?)\\s*[家个]\\s*${FILLER}{0,8}?(?:参展|展商)`, 'g'),
    new RegExp(`(?<!\\d)(${NUMBER}\\s*[亿万萬]?)\\s*余?家\\s*(?:中外|国内外|海内外)?(?:企业|公司)`, 'g'),
  ],
}

function countIn(counted: Counted, entries: Entry[], text: string, warn: Warn): AutoFillField | undefined {
  const { name, patterns } = counted
  const plain = text.replace(OTHER_NUMBERS, '')
  const labelled = labelledAmount(entries, name, warn)
  if (labelled) return labelled

  for (const pattern of patterns) {
    const field = amountField(plain.matchAll(pattern), 0.65)
    if (!field) continue
    // The source was taken from `plain`, so it has to be looked up there; `text` still contains
    // the removed numbers. For "预计观众10万人次" it is "观众10万" at index 2, and the 预计 before it raises
    // the warning.
    if (ESTIMATE.test(clauseBefore(plain, plain.indexOf(field.source))))
      warn(`${name}来自「预计 / 上届」表述，请核对`)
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
