import { htmlToLine } from '#shared/htmlText'
import { KIND } from '#shared/kinds'
import { bigramsOf, bigramPhrase } from './bigrams'

/** So much of a text is searched. */
const FOUND_CHARS = 1000

const MARKS = { title: 't', body: 'b' }
type Part = keyof typeof MARKS

/** Always three letters: `content_words` holds what begins with these and one more. */
const markOf = (kind: number, part: Part): string => String(kind).padStart(2, '0') + MARKS[part]

/** What people call a kind, though few titles do. */
const KIND_NAMES: Record<number, string> = {
  [KIND.exhibition]: '展会',
  [KIND.groupTour]: '展团',
  [KIND.visa]: '签证',
  [KIND.activity]: '活动',
}
/** A post may tell of one city in another. */
const HAPPENING: readonly number[] = [KIND.exhibition, KIND.activity]

/** What `content_words` holds of one content. */
export function contentIndexWords(
  kind: number,
  title: string,
  html: string,
  city: string | null = '',
  place: string | null = '',
): string {
  const where = HAPPENING.includes(kind) ? [city, place] : []
  const texts = [KIND_NAMES[kind] ?? '', ...where, htmlToLine(html).slice(0, FOUND_CHARS)]
  return [
    bigramsOf(title, markOf(kind, 'title')),
    ...texts.map((text) => bigramsOf(text, markOf(kind, 'body'))),
  ].join(' ')
}

/** Finds there the contents of these kinds that contain each of these words in one of these parts. */
export const contentPhrase = (words: string[], kinds: readonly number[], parts: Part[]): string =>
  words
    .map((word) => {
      const places = kinds.flatMap((kind) => parts.map((part) => bigramPhrase(word, markOf(kind, part))))
      return `(${places.join(' OR ')})`
    })
    .join(' AND ')
