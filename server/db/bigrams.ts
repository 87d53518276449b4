import { normalizeWidth } from '#shared/searchText'

/** Maximum number of letters that are indexed. Only normalization can lead to more: it makes 18 characters of "ﷺ". */
const MAX_LETTERS = 3000

const lettersOf = (text: string): string[] =>
  [...normalizeWidth(text).replace(/[\s\p{C}]/gu, '')].slice(0, MAX_LETTERS)

/**
 * Splits a text into bigrams, the words of the full-text indexes: "林小舟" becomes "林小 小舟 舟". So any part of a
 * text can be found, also in Chinese, which has no spaces. A `prefix`, such as the chat's id, limits a search to some
 * of the texts in an index.
 */
export function bigramsOf(text: string | null, prefix = ''): string {
  const letters = lettersOf(text ?? '')
  return letters.map((letter, i) => prefix + letter + (letters[i + 1] ?? '')).join(' ')
}

/** Longer search words are cut off: further letters take time, and hardly ever exclude a text. */
const MAX_PHRASE_LETTERS = 20

/** FTS5 query for texts that contain `word`. An empty word finds nothing. */
export function bigramPhrase(word: string, prefix = ''): string {
  const letters = lettersOf(word).slice(0, MAX_PHRASE_LETTERS)
  const quoted = `"${bigramsOf(letters.join(''), prefix).replaceAll('"', '""')}`
  // The word's last bigram is a single letter, which a text may continue: it is left out, or searched as a prefix.
  return letters.length === 1 ? `${quoted}" *` : `${quoted.replace(/ [^ ]+$/, '')}"`
}
