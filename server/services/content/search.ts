import { VISIBILITY } from '#shared/audience'
import type { Context } from '../../context'
import { contentPhrase } from '../../db/contentWords'
import type { Paging } from '../../http/paging'
import { activitiesOf } from '../activities/activities'
import { exhibitionsOf } from '../exhibitions/exhibitions'
import { productsOf } from '../products/lists'
import { KIND, type Kind, POSTS, PRODUCTS } from './kinds'
import { listIds } from './listing'
import { postsOf } from './posts'
import { splitAtKnownWords, wordsIn } from './searchWords'

const MAX_RESULTS = 1000

interface SearchType {
  kinds: readonly Kind[]
  records: typeof postsOf | typeof exhibitionsOf | typeof productsOf | typeof activitiesOf
  /** Index of current and upcoming events, by which their matches are sorted. */
  dateIndex?: string
}

/** Search types by the number that the app sends, each with the function that loads its records. */
const SEARCH_TYPES: readonly SearchType[] = [
  { kinds: POSTS, records: postsOf },
  { kinds: [KIND.exhibition], records: exhibitionsOf, dateIndex: 'content_ahead' },
  { kinds: [KIND.groupTour], records: productsOf },
  { kinds: [KIND.visa], records: productsOf },
  { kinds: [KIND.activity], records: activitiesOf, dateIndex: 'activities_ahead' },
  { kinds: [KIND.video], records: postsOf },
  { kinds: [KIND.picturePost], records: postsOf },
  { kinds: [KIND.question], records: postsOf },
]

/**
 * Full-text search for content with all words of `keyword`: matches in titles first, then in texts. Next come
 * matches of the known words that it consists of. Exhibitions and activities are sorted by date, all others newest
 * first. What is over comes last, except in the first tab, which mixes all kinds of posts.
 */
export function searchContent(context: Context, me: number, keyword: string, type: number, paging: Paging) {
  const { kinds, records, dateIndex } = SEARCH_TYPES[type] ?? SEARCH_TYPES[0]
  const phrases = searchesFor(context, keyword).flatMap((words) => [
    contentPhrase(words, kinds, ['title']),
    contentPhrase(words, kinds, ['title', 'body']),
  ])
  const found = dateIndex ? findEvents(context, phrases, kinds[0], dateIndex) : findNewest(context, phrases)
  const ids = [...new Set(found)].slice(0, MAX_RESULTS)
  const isProduct = PRODUCTS.includes(kinds[0])
  const { list, ...page } = listIds(context, me, isProduct ? pastLast(context, ids) : ids, paging)
  return { ...page, list: records(context, list) }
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

/** The words as they were typed, and then the known words that they consist of. */
function searchesFor(context: Context, keyword: string): string[][] {
  const words = wordsIn(keyword)
  if (!words.length) return []
  const parts = words.flatMap((word) => splitAtKnownWords(context, word))
  return parts.length && parts.join() !== words.join() ? [words, parts] : [words]
}

const MATCHES = 'SELECT rowid AS id FROM content_words WHERE content_words MATCH :phrase'
const NEWEST = `ORDER BY id DESC LIMIT ${MAX_RESULTS}`

const findNewest = ({ db }: Context, phrases: string[]): number[] =>
  phrases.flatMap((phrase) => db.column(`${MATCHES} ${NEWEST}`, { phrase }))

/** Events that are on or start soonest, and then all others, newest first. */
function findEvents({ db, now }: Context, phrases: string[], kind: Kind, dateIndex: string): number[] {
  const sql = `WITH found AS MATERIALIZED (${MATCHES})
    SELECT id, 1 AS isAhead FROM (SELECT id FROM content INDEXED BY ${dateIndex}
      WHERE kind = ${kind} AND public = 1 AND end_at >= :now AND id IN found
      ORDER BY max(start_at, :now), end_at, id LIMIT ${MAX_RESULTS})
    UNION ALL SELECT id, 0 FROM (SELECT id FROM found ${NEWEST})`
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
