import type { Context } from '../context'
import { hasPublicResults } from './content/search'

/** Privacy: a search term is only shown to others once this many users have searched for it. */
const MIN_PEOPLE = 3

const MAX_CANDIDATES = 50

/** Trending searches of the last weeks that have results. */
export function trendingSearches(context: Context, limit: number): string[] {
  const words = context.db.column<string>(
    `SELECT word FROM search_words WHERE people >= ${MIN_PEOPLE} ORDER BY heat DESC LIMIT ${MAX_CANDIDATES}`,
  )
  const found: string[] = []
  for (const word of words) if (found.length < limit && hasPublicResults(context, word)) found.push(word)
  return found
}

export const searchHistory = ({ db }: Context, me: number, limit: number): string[] =>
  db.column<string>('SELECT word FROM searches WHERE user_id = ? ORDER BY at DESC LIMIT ?', me, limit)

export function rememberSearch({ db, now }: Context, me: number, word: string): void {
  const values = { me, word, at: now() }
  if (!db.run('UPDATE searches SET at = :at WHERE user_id = :me AND word = :word', values))
    db.insert('searches', { user_id: me, word, at: values.at })
}

export function clearSearchHistory({ db }: Context, me: number): void {
  db.run('DELETE FROM searches WHERE user_id = ?', me)
}
