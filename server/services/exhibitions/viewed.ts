/*
 * Lists the exhibitions that a user has viewed, for that user or for a visitor. `userId` owns the
 * history, while `me` is the person looking: the marks are read for the first, and `listIds` and
 * the records are made for the second. The time of each view is kept aside by id and joined to the
 * records after paging.
 */
import type { Context } from '../../context'
import { MAX_ROWS, type Page, type Paging } from '../../http/paging'
import { timeText } from '../../time'
import { hasBlocked } from '../accounts/anonymity'
import { findUser, isHidden } from '../accounts/users'
import { KIND } from '../content/kinds'
import { listIds } from '../content/listing'
import { type ExhibitionItem, exhibitionsOf } from './exhibitions'

export interface ViewedExhibition extends ExhibitionItem {
  /** Time of the last view. */
  joinTime: string
  playAvatars: string[]
}

/** The exhibitions that a user has viewed, latest first. Empty for others if the user hides them or has blocked them. */
export function viewedExhibitions(
  context: Context,
  me: number,
  userId: number,
  paging: Paging,
): Page<ViewedExhibition> {
  const user = findUser(context.db, userId)
  // An unknown user gives an empty page, not an error.
  const isShown = user !== undefined && !isHidden(user, 'expos', me) && !hasBlocked(context, userId, me)
  const seen = isShown
    ? context.db.all<{ id: number; at: number }>(
        `SELECT c.id, m.at FROM marks m CROSS JOIN content c ON c.id = m.target_id AND c.kind = ${KIND.exhibition}
         WHERE m.user_id = ? AND m.kind = 'view' ORDER BY m.at DESC LIMIT ${MAX_ROWS}`,
        userId,
      )
    : []
  // Keeps the order of the query, so its keys are the ids to page through, latest view first.
  const times = new Map(seen.map(({ id, at }) => [id, at]))
  const { list, ...page } = listIds(context, me, [...times.keys()], paging)
  // Each listed id comes from the keys of `times`, so its time is there.
  const exhibitions = exhibitionsOf(context, me, list).map((exhibition) => ({
    ...exhibition,
    joinTime: timeText(times.get(exhibition.id)!),
    playAvatars: exhibition.participantAvatars,
  }))
  return { ...page, list: exhibitions }
}
