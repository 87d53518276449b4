const lettersOf = (text: string): string[] => [...text.replace(/[\s\p{C}]/gu, '')]

/**
 * "林小舟" as "林小 小舟 舟": what the search indexes hold, so that any part of a text is a phrase of whole words.
 * An index of several kinds of texts puts a `mark` before each word, and reads only the words of those it is asked for.
 */
export function bigramsOf(text: string | null, prefix = ''): string {
  const letters = lettersOf(text ?? '')
  return letters.map((letter, i) => prefix + letter + (letters[i + 1] ?? '')).join(' ')
}

/** Texts that share so many letters are the same to a search, and each letter of a word costs it time. */
const MAX_PHRASE_LETTERS = 20

/** Finds in such an index the texts that contain this word; nothing for an empty one. */
export function bigramPhrase(word: string, prefix = ''): string {
  const letters = lettersOf(word).slice(0, MAX_PHRASE_LETTERS)
  const quoted = `"${bigramsOf(letters.join(''), prefix).replaceAll('"', '""')}`
  // The last letter of the word stands alone, but in a text another one may follow it.
  return letters.length === 1 ? `${quoted}" *` : `${quoted.replace(/ [^ ]+$/, '')}"`
}
