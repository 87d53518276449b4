import { graphemesOf } from '#shared/characters'
import { wordsIn } from '#shared/searchText'

export interface TextPart {
  text: string
  isMatch: boolean
}

/** Distance between a character such as "(" and its full-width form "（". */
const FULL_WIDTH_OFFSET = 0xfee0

/** Regular expression for a letter of the keyword in either width, since searches ignore the width. */
function letterPattern(letter: string): string {
  const escaped = letter.replace(/[\\\]^-]/g, '\\$&')
  const fullWidth = /[!-~]/.test(letter) ? String.fromCharCode(letter.charCodeAt(0) + FULL_WIDTH_OFFSET) : ''
  return `[${escaped}${fullWidth}]`
}

/** Splits a text at every match of the keyword, or of each of its words. */
export function highlightParts(text: string, keyword: string, ignoreCase = false): TextPart[] {
  const words = wordsIn(keyword).sort((one, other) => other.length - one.length)
  if (!words.length) return [{ text, isMatch: false }]

  const pattern = words.map((word) => Array.from(word, letterPattern).join('')).join('|')
  return text
    .split(new RegExp(`(${pattern})`, ignoreCase ? 'giu' : 'gu'))
    .map((part, i) => ({ text: part, isMatch: i % 2 === 1 }))
    .filter((part) => part.text)
}

/** Maximum number of characters before the first match, which must be visible in a short preview. */
const MAX_CHARS_BEFORE = 24

/** Highlighted excerpt that begins shortly before the first match. */
export function matchExcerpt(text: string, keyword: string, ignoreCase = false): TextPart[] {
  const parts = highlightParts(text, keyword, ignoreCase)
  const [before] = parts
  if (!before || before.isMatch || parts.length === 1) return parts

  const chars = graphemesOf(before.text)
  if (chars.length > MAX_CHARS_BEFORE) before.text = `…${chars.slice(-MAX_CHARS_BEFORE).join('')}`
  return parts
}
