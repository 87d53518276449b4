/** Unicode normalization for searches: full-width characters, such as "（ＣＩＥ）", become the usual ones. */
export const normalizeWidth = (text: string): string => text.normalize('NFKC')

/** The words between the blanks of a search. */
export const wordsIn = (keyword: string): string[] => normalizeWidth(keyword).split(/\s+/).filter(Boolean)

/** Text as searches compare it: without regard to case and character width. */
export const foldText = (text: string): string => normalizeWidth(text).toLowerCase()

/** Blanks and punctuation between the parts of a name. A "%" belongs to its number. */
const SEPARATORS = /[\s|]|(?!%)\p{P}/gu

/** Name of a person or group as searches compare it: also without separators, so "刘总新能源" finds "刘总·新能源". */
export const foldName = (name: string): string => foldText(name).replace(SEPARATORS, '') || foldText(name)
