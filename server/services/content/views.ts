import type { Context } from '../../context'
import { dayOf } from '../../time'
import { signature } from '../secrets'
import { visibleContent } from './content'
import { addEvent, clearMarks, setMark } from './marks'

/** Identifies a view that its user has removed from the history. */
const hashView = ({ secret }: Context, userId: number, id: number): string =>
  signature(secret, `view ${userId} ${id}`)

/** Adds a view to the user's history. The statistics count each viewer once a day, and never the author. */
export function addView(context: Context, userId: number, id: number): void {
  const { db, now } = context
  const { user_id: owner_id } = visibleContent(context, userId, id)
  const mark = "user_id = :userId AND kind = 'view' AND target_id = :id"
  db.transaction(() => {
    const clearedAt = restoreView(context, userId, id)
    const lastAt = clearedAt ?? db.value<number>(`SELECT at FROM marks WHERE ${mark}`, { userId, id })
    if (!setMark(context, userId, 'view', id))
      db.run(`UPDATE marks SET at = :now WHERE ${mark}`, { userId, id, now: now() })
    const isCounted = lastAt !== undefined && dayOf(lastAt) === dayOf(now())
    if (userId !== owner_id && !isCounted) addEvent(context, { kind: 'view', owner_id, content_id: id })
  })
}

/**
 * Adds a view that was removed from the history, and returns its time, if there was one. It is still counted, so the
 * counts that the triggers have raised get their old values.
 */
function restoreView(context: Context, userId: number, id: number): number | undefined {
  const { db } = context
  const viewer = hashView(context, userId, id)
  const clearedAt = db.value<number>('SELECT at FROM cleared_views WHERE viewer = ?', viewer)
  if (clearedAt === undefined) return undefined

  const counts = db.get<{ owner: number; views: number; visitors: number }>(
    'SELECT u.id AS owner, c.views, u.visitors FROM content c JOIN users u ON u.id = c.user_id WHERE c.id = ?',
    id,
  )!
  setMark(context, userId, 'view', id)
  db.run('UPDATE content SET views = ? WHERE id = ?', counts.views, id)
  db.run('UPDATE users SET visitors = ? WHERE id = ?', counts.visitors, counts.owner)
  db.run('DELETE FROM cleared_views WHERE viewer = ?', viewer)
  return clearedAt
}

/** Removes views from the user's history. They stay counted. */
export function clearViews(context: Context, userId: number, ids: number[]): number {
  const { db } = context
  return db.transaction(() => {
    const views = db.all<{ id: number; at: number }>(
      `SELECT target_id AS id, at FROM marks
       WHERE user_id = ? AND kind = 'view' AND target_id IN (SELECT value FROM json_each(?))`,
      userId,
      JSON.stringify(ids),
    )
    for (const { id, at } of views)
      db.run('INSERT OR REPLACE INTO cleared_views VALUES(?, ?)', hashView(context, userId, id), at)
    return clearMarks(context, userId, 'view', ids)
  })
}
