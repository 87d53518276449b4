import { VISIBILITY } from '#shared/audience'
import { wordsIn } from '#shared/searchText'
import type { Context } from '../../context'
import { contentPhrase } from '../../db/contentWords'
import { MAX_PAGE_SIZE, type Paging } from '../../http/paging'
import { activitiesOf } from '../activities/activities'
import { exhibitionsOf } from '../exhibitions/exhibitions'
import { productsOf } from '../products/lists'
import { FINDABLE } from './content'
import { KIND, type Kind, POSTS, PRODUCTS } from './kinds'
import { listIds } from './listing'
import { postsOf } from './posts'
import { splitAtKnownWords } from './searchWords'

const MAX_RESULTS = 1000

type SearchRecord = ReturnType<
  typeof postsOf | typeof exhibitionsOf | typeof productsOf | typeof activitiesOf
>[number]

interface SearchType {
  kinds: readonly Kind[]
  records: (context: Context, me: number, ids: number[]) => SearchRecord[]
  /** Index of current and upcoming events, by which their matches are sorted. */
  dateIndex?: string
}

const postRecords = (context: Context, _me: number, ids: number[]) => postsOf(context, ids)
const productRecords = (context: Context, _me: number, ids: number[]) => productsOf(context, ids)

/** Search types by the number that the app sends, each with the function that loads its records. */
const SEARCH_TYPES: readonly SearchType[] = [
  { kinds: POSTS, records: postRecords },
  { kinds: [KIND.exhibition], records: exhibitionsOf, dateIndex: 'content_ahead' },
  { kinds: [KIND.groupTour], records: productRecords },
  { kinds: [KIND.visa], records: productRecords },
  { kinds: [KIND.activity], records: activitiesOf, dateIndex: 'activities_ahead' },
  { kinds: [KIND.video], records: postRecords },
  { kinds: [KIND.picturePost], records: postRecords },
  { kinds: [KIND.question], records: postRecords },
]

/** Types that together contain everything, for a search that finds nothing in one of them. */
const OTHER_TYPES = [0, 1, 2, 3, 4]

/**
 * Full-text search for content with all words of `keyword`. Exhibitions and activities are sorted by date: first
 * those with the words in their titles, then those with the words in their texts, and at last what is over. In all
 * others, matches of the words as typed come before those of the known words that they consist of, newest first; past
 * tours come last. A search without results also names the other types that have some.
 */
export function searchContent(context: Context, me: number, keyword: string, type: number, paging: Paging) {
  const { kinds, records, dateIndex } = SEARCH_TYPES[type] ?? SEARCH_TYPES[0]
  const searches = searchesFor(context, keyword)
  const found = dateIndex
    ? findEvents(context, phrasesFor(searches.slice(-1), kinds), kinds[0], dateIndex)
    : findNewest(context, phrasesFor(searches, kinds))
  const ids = [...new Set(found)].slice(0, MAX_RESULTS)
  const isProduct = PRODUCTS.includes(kinds[0])
  const sorted = isProduct ? pastLast(context, ids) : ids
  const { list, ...page } = listIds(context, me, sorted, paging, FINDABLE)
  const isEmpty = paging.page === 1 && !list.length
  const words = (isEmpty && searches.at(-1)) || []
  const otherTypes = OTHER_TYPES.filter((other) => other !== type && hasResults(context, me, words, other))
  return { ...page, list: records(context, me, list), otherTypes }
}

/** Whether a type has results, judged by its newest matches: this is faster than the search itself. */
function hasResults(context: Context, me: number, words: string[], type: number): boolean {
  if (!words.length) return false
  const phrase = contentPhrase(words, SEARCH_TYPES[type].kinds, ['title', 'body'])
  const newest = findNewest(context, [phrase], MAX_PAGE_SIZE)
  return listIds(context, me, newest, { page: 1, size: MAX_PAGE_SIZE, offset: 0 }, FINDABLE).list.length > 0
}

/** Whether the first search tab has results that everybody may see. */
export const hasPublicResults = (context: Context, keyword: string): boolean =>
  searchesFor(context, keyword).some((words) =>
    context.db.value(
      `SELECT 1 FROM content_words JOIN content ON id = content_words.rowid
       WHERE content_words MATCH ? AND power = ${VISIBILITY.all} LIMIT 1`,
      contentPhrase(words, POSTS, ['title', 'body']),
    ),
  )

/** The words as they were typed, and then the known words that they consist of, which match at least the same. */
function searchesFor(context: Context, keyword: string): string[][] {
  const words = wordsIn(keyword)
  if (!words.length) return []
  const parts = wordsIn(words.flatMap((word) => splitAtKnownWords(context, word)).join(' '))
  return parts.length && parts.join() !== words.join() ? [words, parts] : [words]
}

/** For each search, first titles, then also texts. */
const phrasesFor = (searches: string[][], kinds: readonly Kind[]): string[] =>
  searches.flatMap((words) => [
    contentPhrase(words, kinds, ['title']),
    contentPhrase(words, kinds, ['title', 'body']),
  ])

const MATCHES = 'SELECT rowid AS id FROM content_words WHERE content_words MATCH :phrase'

const findNewest = ({ db }: Context, phrases: string[], limit = MAX_RESULTS): number[] =>
  phrases.flatMap((phrase) => db.column(`${MATCHES} ORDER BY id DESC LIMIT ${limit}`, { phrase }))

/** Events that are on or start soonest, and then all others, newest first. */
function findEvents({ db, now }: Context, phrases: string[], kind: Kind, dateIndex: string): number[] {
  const sql = `WITH found AS MATERIALIZED (${MATCHES})
    SELECT id, 1 AS isAhead FROM (SELECT id FROM content INDEXED BY ${dateIndex}
      WHERE kind = ${kind} AND public = 1 AND end_at >= :now AND id IN found
      ORDER BY max(start_at, :now), end_at, id LIMIT ${MAX_RESULTS})
    UNION ALL SELECT id, 0 FROM (SELECT id FROM found ORDER BY id DESC LIMIT ${MAX_RESULTS})`
  const found = phrases.flatMap((phrase) =>
    db.all<{ id: number; isAhead: number }>(sql, { phrase, now: now() }),
  )
  return [...found.filter(({ isAhead }) => isAhead), ...found.filter(({ isAhead }) => !isAhead)].map(
    ({ id }) => id,
  )
}

/** Moves past tours to the end: users search for something that they can still book. */
function pastLast({ db, now }: Context, ids: number[]): number[] {
  const over = new Set(
    db.column('SELECT id FROM content WHERE id IN (SELECT value FROM json_each(:ids)) AND end_at < :now', {
      ids: JSON.stringify(ids),
      now: now(),
    }),
  )
  return [...ids.filter((id) => !over.has(id)), ...ids.filter((id) => over.has(id))]
}
