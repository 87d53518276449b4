import { VISIBILITY } from '#shared/audience'
import type { Context } from '../../context'
import { contentPhrase } from '../../db/contentWords'
import type { Paging } from '../../http/paging'
import { activitiesOf } from '../activities/activities'
import { exhibitionsOf } from '../exhibitions/exhibitions'
import { productsOf } from '../products/lists'
import { KIND, type Kind, POSTS } from './kinds'
import { listIds } from './listing'
import { postsOf } from './posts'

const MAX_RESULTS = 1000

/** Search types by the number that the app sends, each with the function that loads its records. */
const SEARCH_TYPES: readonly {
  kinds: readonly Kind[]
  records: typeof postsOf | typeof exhibitionsOf | typeof productsOf | typeof activitiesOf
}[] = [
  { kinds: POSTS, records: postsOf },
  { kinds: [KIND.exhibition], records: exhibitionsOf },
  { kinds: [KIND.groupTour], records: productsOf },
  { kinds: [KIND.visa], records: productsOf },
  { kinds: [KIND.activity], records: activitiesOf },
  { kinds: [KIND.video], records: postsOf },
  { kinds: [KIND.picturePost], records: postsOf },
  { kinds: [KIND.question], records: postsOf },
]

/**
 * Full-text search for content with all words of `keyword`: matches in titles first, then the newest. Past
 * events come last, except in the first tab, which mixes all kinds of posts.
 */
export function searchContent(context: Context, me: number, keyword: string, type: number, paging: Paging) {
  const { kinds, records } = SEARCH_TYPES[type] ?? SEARCH_TYPES[0]
  const found = findIds(context, keyword, kinds)
  const ids = POSTS === kinds ? found : pastLast(context, found)
  const { list, ...page } = listIds(context, me, ids, paging)
  return { ...page, list: records(context, list) }
}

const wordsIn = (keyword: string): string[] => keyword.split(/\s+/).filter(Boolean)

/** Whether the first search tab has results that everybody may see. */
export const hasPublicResults = ({ db }: Context, keyword: string): boolean =>
  db.value(
    `SELECT 1 FROM content_words JOIN content ON id = content_words.rowid
     WHERE content_words MATCH ? AND power = ${VISIBILITY.all} LIMIT 1`,
    contentPhrase(wordsIn(keyword), POSTS, ['title', 'body']),
  ) === 1

function findIds({ db }: Context, keyword: string, kinds: readonly Kind[]): number[] {
  const words = wordsIn(keyword)
  if (!words.length) return []

  const find = (...parts: ('title' | 'body')[]): number[] =>
    db.column(
      `SELECT rowid FROM content_words WHERE content_words MATCH ? ORDER BY rowid DESC LIMIT ${MAX_RESULTS}`,
      contentPhrase(words, kinds, parts),
    )
  return [...new Set([...find('title'), ...find('title', 'body')])].slice(0, MAX_RESULTS)
}

/** Moves past events to the end: users search for something they can still visit. */
function pastLast({ db, now }: Context, ids: number[]): number[] {
  const over = new Set(
    db.column('SELECT id FROM content WHERE id IN (SELECT value FROM json_each(:ids)) AND end_at < :now', {
      ids: JSON.stringify(ids),
      now: now(),
    }),
  )
  return [...ids.filter((id) => !over.has(id)), ...ids.filter((id) => over.has(id))]
}
