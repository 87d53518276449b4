import { htmlToLine } from '#shared/htmlText'
import { KIND } from '#shared/kinds'
import { bigramsOf, bigramPhrase } from './bigrams'

/** So much of a text is searched. */
const MAX_INDEXED_CHARS = 1000

const PART_CODES = { title: 't', body: 'b' }
type Part = keyof typeof PART_CODES

/** Always three letters: `content_words` holds what begins with these and one more. */
const prefixOf = (kind: number, part: Part): string => String(kind).padStart(2, '0') + PART_CODES[part]

/** What people call a kind, though few titles do. */
const KIND_NAMES: Record<number, string> = {
  [KIND.exhibition]: '展会',
  [KIND.groupTour]: '展团',
  [KIND.visa]: '签证',
  [KIND.activity]: '活动',
}
/** A post may tell of one city in another. */
const KINDS_FOUND_BY_PLACE: readonly number[] = [KIND.exhibition, KIND.activity]

/** What `content_words` holds of one content. */
export function contentIndexWords(
  kind: number,
  title: string,
  html: string,
  city: string | null = '',
  place: string | null = '',
): string {
  const location = KINDS_FOUND_BY_PLACE.includes(kind) ? [city, place] : []
  const texts = [KIND_NAMES[kind] ?? '', ...location, htmlToLine(html).slice(0, MAX_INDEXED_CHARS)]
  return [
    bigramsOf(title, prefixOf(kind, 'title')),
    ...texts.map((text) => bigramsOf(text, prefixOf(kind, 'body'))),
  ].join(' ')
}

/** Finds there the contents of these kinds that contain each of these words in one of these parts. */
export const contentPhrase = (words: string[], kinds: readonly number[], parts: Part[]): string =>
  words
    .map((word) => {
      const alternatives = kinds.flatMap((kind) =>
        parts.map((part) => bigramPhrase(word, prefixOf(kind, part))),
      )
      return `(${alternatives.join(' OR ')})`
    })
    .join(' AND ')
