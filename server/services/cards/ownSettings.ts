/*
 * Reads and changes a user's match settings, which are kept as JSON in the `card` column of the
 * user's row.
 */
import { type MatchSettings, mergeMatchSettings } from '#shared/matchSettings'
import type { Context } from '../../context'
import { findUser } from '../accounts/users'
import { cardSettings } from './cardFields'

export const matchSettings = ({ db }: Context, me: number): MatchSettings => cardSettings(findUser(db, me)!)

/** Partial update: saves valid choices and ignores the rest. */
export function changeMatchSettings(context: Context, me: number, change: object): void {
  // Starts from the current settings because the UPDATE replaces the whole column.
  const settings = mergeMatchSettings(matchSettings(context, me), change)
  context.db.run('UPDATE users SET card = ? WHERE id = ?', JSON.stringify(settings), me)
}
