import { htmlToLine } from '../../src/utils/text/htmlText'

const lettersOf = (text: string): string[] => [...text.replace(/[\s\p{C}]/gu, '')]

/**
 * "林小舟" as "林小 小舟 舟": what the search indexes hold, so that any part of a text is a phrase of whole words.
 * An index of several kinds of texts puts a `mark` before each word, and reads only the words of those it is asked for.
 */
export function pairsOf(text: string | null, mark = ''): string {
  const letters = lettersOf(text ?? '')
  return letters.map((letter, i) => mark + letter + (letters[i + 1] ?? '')).join(' ')
}

/** Finds in such an index the texts that contain this word; nothing for an empty one. */
export function phraseOf(word: string, mark = ''): string {
  const quoted = `"${pairsOf(word, mark).replaceAll('"', '""')}`
  // The last letter of the word stands alone, but in a text another one may follow it.
  return lettersOf(word).length === 1 ? `${quoted}" *` : `${quoted.replace(/ [^ ]+$/, '')}"`
}

/** So much of a text is searched. */
const FOUND_CHARS = 1000

const MARKS = { title: 't', body: 'b' }
type Part = keyof typeof MARKS

/** Always three letters: `content_words` holds what begins with these and one more. */
const markOf = (kind: number, part: Part): string => String(kind).padStart(2, '0') + MARKS[part]

/** What `content_words` holds of one content. */
export const wordsOf = (kind: number, title: string, html: string): string =>
  `${pairsOf(title, markOf(kind, 'title'))} ${pairsOf(htmlToLine(html).slice(0, FOUND_CHARS), markOf(kind, 'body'))}`

/** Finds there the contents of these kinds that contain each of these words in one of these parts. */
export const contentPhrase = (words: string[], kinds: readonly number[], parts: Part[]): string =>
  words
    .map((word) => {
      const places = kinds.flatMap((kind) => parts.map((part) => phraseOf(word, markOf(kind, part))))
      return `(${places.join(' OR ')})`
    })
    .join(' AND ')
