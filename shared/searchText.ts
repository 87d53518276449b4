/** Unicode normalization for searches: full-width characters, such as "（ＣＩＥ）", become the usual ones. */
export const normalizeWidth = (text: string): string => text.normalize('NFKC')

/** Maximum number of words in a search, and of characters that they are taken from: each one costs the server time. */
const MAX_WORDS = 10
const MAX_CHARS = 50

/** The different words of a search. Limited after the normalization, which turns "ﷺ" into four words. */
export const wordsIn = (keyword: string): string[] => {
  const words = normalizeWidth(keyword).trim().slice(0, MAX_CHARS).split(/\s+/)
  return [...new Set(words)].filter(Boolean).slice(0, MAX_WORDS)
}

/** Text as searches compare it: without regard to case and character width. */
export const foldText = (text: string): string => normalizeWidth(text).toLowerCase()

/** Blanks and punctuation between the parts of a name. A "%" belongs to its number. */
const SEPARATORS = /[\s|]|(?!%)\p{P}/gu

/** Name of a person or group as searches compare it: also without separators, so "刘总新能源" finds "刘总·新能源". */
export const foldName = (name: string): string => foldText(name).replace(SEPARATORS, '') || foldText(name)
