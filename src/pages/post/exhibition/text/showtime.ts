import { DAY_MS } from '#shared/durations'
import { datesIn, type FoundDate } from './dates'
import { withDateDigits } from './numbers'
import type { AutoFillField } from './parseExhibitionText'

/** Words for an exhibition's own days. */
const SHOW = [
  '(?<![参招布撤拆筹预会出])展(?![位商馆品台区厅架示])', // not 参展, 展位 …
  '展览(?=时间|日期)|博览?会|交易会|定档|开幕(?!式)|参观|观众[入进]场|第.[期站]',
  'exhibition|expo|fair|show|(?<![a-z] )open|when',
].join('|')
/** Words for other days. */
const OTHER = [
  '截[止至]|至$|报名|登记|注册|申[报请]|预[定订约售]|付款|早鸟|优惠|提交|评[审选]|培训|放假|(?<!观众)入场',
  '[上往历]届|上一届|每年|发布|更新',
  'deadline|early.?bird|registration|application|booking|previous|last year',
].join('|')
/** Words for other days that also count behind a date, as in "3月7日布展". "报到须知" is the title of a text. */
const OTHER_BEHIND = `(?:${[
  '布展|[撤拆筹]展|撤馆|报到|搭建|(?<!观众)进场|进馆|施工|签约|已(?:延期|改期|推迟|取消)',
  '论坛|会议(?!中心|展览)|峰会|大会(?!展)|典礼|仪式|开幕式|发布会',
  'move.?(?:in|out)|set.?up|build.?up|dismantl|tear.?down|congress',
].join('|')})(?!须知|手册|指南|通知)`

/** How words end that introduce a date, with their subject, and how certain they make it. The first match counts. */
const INTRODUCTIONS: [RegExp, number][] = [
  [/原(?:[定计拟来为]|[展会]期|时间|日期).{0,4}$|(?<!\p{L})原 ?$|由$|变更前/u, 0],
  [/(?:moved|changed) from|originally/i, 0],
  [/(\p{L}*)(?:延期?|推迟|提前|调整|改期?)(?:举[办行])?[至到于为成] ?$/u, 1],
  [/([a-z ]*)(?:rescheduled to|now take place on) $/i, 1],
  [
    /([a-z ]*?\p{L}*?)[ )\]】]*(?:时间|日期|时段|[展会档]期|dates?|time|days|hours|:)(?:[及与和、]?地点)?[^\p{L}\d]*$/iu,
    0.92,
  ],
]
/** Subjects that don't tell whose date it is: "举办时间", "将延期至", "2027年:". */
const ANY_SUBJECT =
  /^(?:举[办行]|起止|开[放始馆]|参展|活动|时间|日期|具体|最?新|变更后|.*(?:研究|决定|正式|再次)|(?: |dates?|save|start|the|new|exact|has|been|will)*|[^a-z])$/i

const LAST_PURPOSE = new RegExp(`^.*(?:(${SHOW})|${OTHER}|${OTHER_BEHIND})`, 'isu')
const PURPOSE_BEHIND = new RegExp(`^.{0,8}?(?:(展[出览示]|开展$)|${OTHER_BEHIND})|^(?:之?前(?!海)|止)`, 'isu')
const OTHER_TOUCHING = new RegExp(`^ ?\\(?${OTHER_BEHIND}`, 'isu')

/** Times of day and weekdays, which may interrupt a date. */
const TIMES =
  /(?:[上下]午|晚上?|早上?)? ?(?:\d{1,2}:\d\d(?: ?[-–—~至到]+ ?\d{1,2}:\d\d)?|(?<!\d)[\d一二三四五六七八九十]{1,3}(?:点|时(?![间装尚代])))|[上下]午|\((?:周|星期)?[一二三四五六日天]\)|(?<=[\d日号]) ?(?:周|星期)[一二三四五六日天](?!闭)|\b(?:mon|tue|wed|thu|fri|sat|sun)(?:r?s|[a-z]{0,5}day)?\b,? ?/gi
/** Words behind the last day: "6月28日闭幕". */
const CLOSING = /^ ?(?:闭[幕展]|落幕|结束)/
const MAX_DAYS = 14
const HAS_WORDS = /\p{L}/u
const MAX_CHARS_BEFORE = 80
/** Confidence of a date beside an exhibition's name. Two such ranges that differ in both days contradict. */
const ANNOUNCED = 0.75

interface RankedDate extends FoundDate {
  /** What the words beside the date tell, from 0 to 1. */
  confidence: number
  /** Past and incomplete dates rank lower. */
  rank: number
}

/**
 * Finds the days of an exhibition in its announcement: ranks all dates by the words beside them. For a new layout, add a
 * word to a list above, or a notation to those in `dates.ts`.
 */
export function showtimeIn(announcement: string, now: Date): AutoFillField | undefined {
  const text = withDateDigits(announcement)
    .replace(TIMES, '')
    .replace(/(?<=(?<!\p{L})\p{L}) (?=\p{L}(?!\p{L}))/gu, '') // "撤 展"
    .replace(/明年/g, `${now.getFullYear() + 1}年`)
    .replace(/开幕,? ?(?=\d{1,2}日?(?:闭幕|结束))/g, '至')
    .replace(/(?<!\d)(\d\d)\.(\d\d)\.(20\d\d)/g, '$3.$2.$1')
  const dates = rankedDates(text, now)
  const best = dates.reduce((one, other) => (other.rank > one.rank ? other : one), dates[0])
  if (!best?.days || !best.rank) return undefined

  const [start] = best.days
  const end = lastDay(best.days, dates.indexOf(best), dates, text)
  const guessed = best.doubts.filter((doubt) => doubt !== 'endDate' || start === end)
  const contradicts = ({ days, rank }: RankedDate): boolean =>
    rank >= ANNOUNCED && !!days && days[0] !== start && days[1] !== end && days[0] !== days[1]
  if (dates.some(contradicts)) guessed.push('several')

  const dayText = (ms: number): string => new Date(ms).toISOString().slice(0, 10)
  const [line] = /.{1,80}/.exec(text.slice(text.lastIndexOf('\n', best.index) + 1))!
  const { confidence } = best
  return { value: `${dayText(start)} 至 ${dayText(end)}`, source: line.trim(), confidence, guessed }
}

function lastDay([start, end]: [number, number], at: number, dates: RankedDate[], text: string): number {
  // "5月1日开幕" says less than "5月1日-4日" or "5月4日闭幕".
  if (start === end)
    for (const { days = [0, 0], rank, end: behind } of dates) {
      const isClosing = CLOSING.test(text.slice(behind, behind + 4)) && days[0] <= start + MAX_DAYS * DAY_MS
      if (isClosing || (rank && days[0] === start)) end = Math.max(end, days[1])
    }
  // Opening hours may be listed day by day.
  for (let i = at + 1; i < dates.length; i++) {
    const { index, days, rank } = dates[i]
    const isNext = days && days[0] > end && days[0] <= end + 2 * DAY_MS
    if (!isNext || !rank || HAS_WORDS.test(text.slice(dates[i - 1].end, index))) break
    end = days[1]
  }
  return end
}

function rankedDates(text: string, now: Date): RankedDate[] {
  const dates = datesIn(text, now)
  const hasRange = dates.some(({ doubts }) => !doubts.includes('endDate'))
  let before = ''
  return dates.map((date, i) => {
    const { index, end, days, doubts } = date
    const lines = text.slice(Math.max(dates[i - 1]?.end ?? 0, index - MAX_CHARS_BEFORE), index).split('\n')
    if (i && lines.length > 1) {
      lines.shift() // belongs to the previous date
      before = ''
    }
    // The words are in the date's own line or in a heading above it. In "布展:3月7日,3月8日", both have the same.
    const line = lines.findLast((words) => HAS_WORDS.test(words))
    if (line) before = line.split(/[。;!?]/).at(-1)!

    const [clause] = /^[^\n,;。)]{0,30}/.exec(text.slice(end, end + 30))!
    const isOfNextDate = end + clause.length >= dates[i + 1]?.index
    // "5月3日16:00闭馆", beside the whole range. Without one, "闭馆时间" may follow the only day.
    const isLastDay = doubts.includes('endDate') && (hasRange ? /^ ?闭馆/ : /^ ?闭馆(?!时间)/).test(clause)
    const confidence = isLastDay ? 0 : confidenceOf(before, isOfNextDate ? '' : clause)
    const isPast = days && days[1] < now.getTime()
    const isIncomplete = !days || doubts.includes('endDate')
    return { ...date, confidence, rank: confidence * (isPast ? 0.5 : 1) * (isIncomplete ? 0.93 : 1) }
  })
}

function confidenceOf(before: string, behind: string): number {
  for (const [words, confidence] of INTRODUCTIONS) {
    const found = words.exec(before)
    if (!found) continue
    const [, subject = ''] = found
    const isShow = ANY_SUBJECT.test(subject) || LAST_PURPOSE.exec(subject)?.[1]
    return isShow && !OTHER_TOUCHING.test(behind) ? confidence : 0
  }
  const purpose = PURPOSE_BEHIND.exec(behind) ?? LAST_PURPOSE.exec(before)
  if (purpose) return purpose[1] ? ANNOUNCED : 0
  return /(?:举[办行]|召开)$/.test(behind) ? ANNOUNCED : 0.6
}
