import { DATES, readDateRange } from './dateRange'

/** Building up and taking down stands. "搭建产业平台", "观众进场" and "参展商报到须知" are something else. */
const SETUP =
  '(?:布展|撤展|拆展|筹展|撤馆|报到|搭建(?!.{0,16}(?:平台|桥梁|舞台))|(?<!观众.{0,4})(?:进馆|进场|入场)|move[- ]?(?:in|out)|set[- ]?up|build[- ]?up|(?:stand|booth)[- ]?(?:build|construction)|dismantl|tear[- ]?down)(?!.{0,6}(?:须知|手册|指南|通知))'
const DEADLINE = '截[止至]|deadline|(?:报名|登记|注册|发布|更新|付款)(?:时间|日期|于)'
const FORMER =
  '原(?:定|计划|拟|展期|会期|时间|日期)|成立于|创[立办]于|(?:上一?届|往届|历届|去年|前年)(?!.{0,40}(?:本届|今年|将))'

const IS_SETUP = new RegExp(SETUP, 'i')
/** Words before a date that isn't the exhibition's, as in "布展时间:3月7日". */
const OTHER_BEFORE = new RegExp([SETUP, DEADLINE, FORMER].join('|'), 'i')
/** Words after such a date, as in "3月7日布展". A label, as in "布展时间:", belongs to the next date. */
const OTHER_AFTER = new RegExp(`(?:${SETUP}|截止|已(?:延期|改期|推迟|取消))(?!.{0,6}(?:时间|日期|:))`, 'i')
const EVENT_BEFORE = /展[会览出期]|会期|开展|开幕|举[办行]/

/** "延期至5月": the dates before it no longer count. */
const POSTPONED =
  /(?<!(?:报名|登记|截止|布展|论坛)[^,;。\n]{0,12})(?:延期?|延后|推迟|改期?|顺延|提前|调整|变更)(?:举办|举行|召开)?[至到于为](?=\s*(?:\d{4}\s*[年./-]|\d{1,2}\s*月|明年|下半年))/g
/** The day on which a letter was signed, in its last line. */
const SIGNED = /(?<!(?:时间|日期|[会展]期)[^\n]{0,2})\n *\d{4} ?年 ?\d{1,2} ?月 ?\d{1,2} ?日$/
const EARLIER_EDITION = /上一?届|往届|历届/

const HOURS = /\d{1,2}:\d\d(?: ?[-–—~至到]+ ?\d{1,2}:\d\d)?/g
const YEAR = /(?:19|20)\d\d/g
const HEADING = /^[^,;。]{2,20}$/
const MAX_WORDS_CHARS = 60
const CLAUSE_END = /,(?! )|[;。\n]/
/** Text between two days of one list, as in "3月7日上午,3月8日". */
const WITHIN_LIST = /^(?:[^\p{L}]|[上下]午|全天)*$/u

/**
 * Replaces each date that isn't the exhibition's by "…": days for building up, deadlines, dates of earlier editions,
 * and those before a postponement. The words beside a date tell what it is for; in doubt, it is replaced.
 */
export function withoutOtherDays(text: string, now: Date): string {
  const plain = text
    .replace(SIGNED, '')
    .replace(HOURS, ' ')
    .replace(/\(([^)]{0,30})\)/g, (_, note: string) => (isAboutDate(note) ? ` ${note} ` : ' '))
  const dates = [...plain.matchAll(DATES)]
  const postponedAt = [...plain.matchAll(POSTPONED)].at(-1)?.index ?? 0
  const lastYear = EARLIER_EDITION.test(plain) ? Infinity : Math.max(...yearsIn(plain))

  let result = ''
  let end = 0
  let isOther = false
  dates.forEach(({ 0: date, index }, i) => {
    const between = plain.slice(end, index)
    end = index + date.length
    const before = wordsBefore(between, i === 0)
    const after = wordsAfter(plain.slice(end, dates[i + 1]?.index), before, i + 1 < dates.length)

    isOther =
      index < postponedAt ||
      OTHER_BEFORE.test(before) ||
      OTHER_AFTER.test(after) ||
      (isOther && WITHIN_LIST.test(between)) ||
      (isOver(date, now) && Math.max(...yearsIn(date)) < lastYear)
    // A date for building up names the exhibition's year, too.
    const year = IS_SETUP.test(before + after) ? yearsIn(date).join() : ''
    result += between + (isOther ? `…${year}` : date)
  })
  return result + plain.slice(end)
}

const yearsIn = (text: string): number[] => (text.match(YEAR) ?? []).map(Number)

/** "(布展)" describes the date before it. Other notes, such as "(周三)", may interrupt a date. */
const isAboutDate = (note: string): boolean => !/\d/.test(note) && OTHER_AFTER.test(note)

function isOver(date: string, now: Date): boolean {
  const range = readDateRange(date, { headline: undefined, now })
  return range !== undefined && !range.guessed.includes('year') && new Date(range.text.slice(-10)) < now
}

/** The clause that leads to a date, or the heading above it. Without spaces, since labels are written as "撤 展". */
function wordsBefore(between: string, isFirst: boolean): string {
  const lines = between.split('\n')
  const line = lines.pop()!
  // The rest of the previous date's line belongs to that date.
  const above = (isFirst ? lines : lines.slice(1)).filter((text) => text.trim()).at(-1) ?? ''
  const words = line.trim() ? line.split(CLAUSE_END).at(-1)! : (HEADING.exec(above)?.[0] ?? '')
  return words.slice(-MAX_WORDS_CHARS).replace(/\s/g, '')
}

/** The clause that follows a date, or a short line below it. */
function wordsAfter(after: string, before: string, hasNext: boolean): string {
  const [clause] = after.slice(0, MAX_WORDS_CHARS).split(CLAUSE_END)
  const isClosed = clause.trim() && clause !== after
  // In "展览时间:3月9日 布展 3月7日", the word leads to the next date.
  if (hasNext && !isClosed && EVENT_BEFORE.test(before)) return ''
  return clause.trim() ? clause : (/^\s*\n *([^\n]{2,6})(?:\n|$)/.exec(after)?.[1] ?? '')
}
