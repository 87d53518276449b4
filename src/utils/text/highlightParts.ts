import { graphemesOf } from '#shared/characters'

export interface TextPart {
  text: string
  /** This part is the keyword. */
  found: boolean
}

/** Cuts a text before and after every place where it has the keyword. */
export function highlightParts(text: string, keyword: string, ignoreCase = false): TextPart[] {
  if (!keyword) return [{ text, found: false }]

  const pattern = keyword.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
  return text
    .split(new RegExp(`(${pattern})`, ignoreCase ? 'giu' : 'gu'))
    .map((part, i) => ({ text: part, found: i % 2 === 1 }))
    .filter((part) => part.text)
}

/** So much may stand before the first place, or a short view of the text would end before it. */
const MAX_CHARS_BEFORE = 24

/** The same, beginning shortly before the first place. */
export function foundExcerpt(text: string, keyword: string, ignoreCase = false): TextPart[] {
  const parts = highlightParts(text, keyword, ignoreCase)
  const [before] = parts
  if (before && !before.found && parts.length > 1 && before.text.length > MAX_CHARS_BEFORE)
    before.text = `…${graphemesOf(before.text).slice(-MAX_CHARS_BEFORE).join('')}`
  return parts
}
