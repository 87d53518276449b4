import type { Context } from '../../context'
import { CHOICE } from '../choices'

/** Words for a kind of content. "展" and "签" only count at the end, since they are part of many other words. */
const KIND_WORDS = /(展览会|博览会|展会|展览|展团|签证|活动|展$|签$)/
const YEAR = '(?<!\\d)20\\d\\d(?!\\d)'
/** Words that often follow a region or year. They are left out, since few texts contain them at this place. */
const FILLERS = '(?:市|省|年|国际|的)*'

const REGION_SUFFIX = /(?<=..)(市|省|特别行政区|(壮族|回族|维吾尔)?自治区)$/

const PUNCTUATION = /[\p{P}\p{S}]+/u

/** Names that exhibitions share: all of them are indexed as "展会". */
const EXHIBITION = /^(展览会|博览会|展会|展览)$/

/**
 * Splits a search as people type it: at punctuation, and without blanks at the regions, kinds and years in it.
 * "2026上海照明展！" becomes "2026", "上海", "照明" and "展".
 */
export function splitAtKnownWords(context: Context, word: string): string[] {
  const regionsAndYears = new RegExp(`(${[...regionsIn(context, word), YEAR].join('|')})${FILLERS}`)
  const parts = word
    .split(PUNCTUATION)
    .flatMap((part) => part.split(regionsAndYears))
    .flatMap((part) => part.split(KIND_WORDS))
    .filter(Boolean)
  return parts.length > 1 ? parts.map((part) => part.replace(EXHIBITION, '展')) : parts
}

/** Short names of the regions that occur in a text, longest first: "上海" of "上海市", "香港" of "中国香港". */
function regionsIn({ db }: Context, text: string): string[] {
  const names = db.column<string>(
    `SELECT DISTINCT name FROM dics WHERE type = ${CHOICE.region} AND added_by IS NULL`,
  )
  return names
    .map((name) => name.replace(/^中国(?=..)/, '').replace(REGION_SUFFIX, ''))
    .filter((name) => text.includes(name))
    .sort((one, other) => other.length - one.length)
}
