import { htmlToLine } from '#shared/htmlText'
import { KIND } from '#shared/kinds'
import { bigramsOf, bigramPhrase } from './bigrams'

const MAX_INDEXED_CHARS = 1000

const PART_CODES = { title: 't', body: 'b' }
type Part = keyof typeof PART_CODES

/** Always 3 characters: with a single letter they make 4, the length for which `content_words` has a prefix index. */
const prefixOf = (kind: number, part: Part): string => String(kind).padStart(2, '0') + PART_CODES[part]

/** Names of kinds: users search for them, but few titles contain them. */
const KIND_NAMES: Record<number, string> = {
  [KIND.exhibition]: '展会',
  [KIND.groupTour]: '展团',
  [KIND.visa]: '签证',
  [KIND.activity]: '活动',
}

/**
 * The index entry of a post, product … in `content_words`. `facts`, such as city, venue and year, count like the
 * title, but only for the kinds above: a picture post from Shanghai may be about another city.
 */
export function contentIndexWords(
  kind: number,
  title: string,
  html: string,
  ...facts: (string | null)[]
): string {
  const names = kind in KIND_NAMES ? [title, KIND_NAMES[kind], ...facts] : [title]
  return [
    ...names.map((text) => bigramsOf(text, prefixOf(kind, 'title'))),
    bigramsOf(htmlToLine(html).slice(0, MAX_INDEXED_CHARS), prefixOf(kind, 'body')),
  ].join(' ')
}

/** FTS5 query for content of these kinds that contains every word, each in any of these parts. */
export const contentPhrase = (words: string[], kinds: readonly number[], parts: Part[]): string =>
  words
    .map((word) => {
      const alternatives = kinds.flatMap((kind) =>
        parts.map((part) => bigramPhrase(word, prefixOf(kind, part))),
      )
      return `(${alternatives.join(' OR ')})`
    })
    .join(' AND ')
