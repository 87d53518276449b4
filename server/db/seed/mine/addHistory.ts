/*
 * Fills the planner's history with other users' public content, kind by kind, and then adds two
 * stickers. The content must be seeded before, since a kind with too few rows just yields fewer
 * marks.
 */
import { HOUR_MS } from '#shared/durations'
import type { Context } from '../../../context'
import { KIND } from '../../../services/content/kinds'
import { AUTHOR_IDS } from '../authors'
import { addMark } from '../insert'
import * as draw from '../pictures'

const ME = AUTHOR_IDS.planner
const STICKERS = { 收到: draw.still('oneBear', 'square'), 喝茶: draw.still('espresso', 'square') }

/** Adds stickers, and favourites and recently viewed content of each kind. */
export function addHistory(context: Context): void {
  const { db, now } = context
  const others = (kind: number, count: number) =>
    db.all<{ id: number }>(
      'SELECT id FROM content WHERE kind = ? AND public AND power = 0 AND user_id <> ? ORDER BY id LIMIT ?',
      kind,
      ME,
      count,
    )
  // Runs on across the kinds: views are 3, 6, 9 hours old and so on, so kinds listed first are the
  // most recent.
  let hours = 1
  for (const [kind, viewCount, collectCount] of [
    [KIND.picturePost, 10, 5],
    [KIND.video, 7, 3],
    [KIND.question, 5, 2],
    [KIND.exhibition, 9, 7],
    [KIND.groupTour, 2, 2],
    [KIND.visa, 2, 2],
    [KIND.activity, 3, 2],
  ]) {
    others(kind, viewCount).forEach(({ id }, i) => {
      addMark(context, ME, 'view', id, now() - hours++ * 3 * HOUR_MS)
      // Favourites are the first of the viewed items.
      if (i < collectCount) addMark(context, ME, 'collect', id, now() - hours * 3 * HOUR_MS)
    })
  }
  for (const [label, picture] of Object.entries(STICKERS))
    db.insert('stickers', { user_id: ME, url: picture.key, label })
}
