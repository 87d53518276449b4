/** Unicode normalization for searches: full-width characters, such as "（ＣＩＥ）", become the usual ones. */
export const normalizeWidth = (text: string): string => text.normalize('NFKC')

/** The words between the blanks of a search. */
export const wordsIn = (keyword: string): string[] => normalizeWidth(keyword).split(/\s+/).filter(Boolean)

/** Text as searches compare it: without regard to case and character width. */
export const foldText = (text: string): string => normalizeWidth(text).toLowerCase()
