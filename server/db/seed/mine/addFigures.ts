/*
 * Spreads thirty days of reader events over the planner's public works, counting back from now. At
 * least one such work must exist, or picking a work fails.
 */
import type { Context } from '../../../context'
import { BY } from '../authors'
import { crowd, HOUR } from '../publish'

const ME = BY.planner
const DAY = 24 * HOUR

/** Thirty days of readers, with a little more every weekend. */
export function addFigures({ db, now }: Context): void {
  const works = db.all<{ id: number }>(
    'SELECT id FROM content WHERE user_id = ? AND public AND power = 0',
    ME,
  )
  for (let day = 0; day < 30; day++) {
    // Day 7 has 18 + 6 + 14 = 38 readers.
    const readers = crowd(`day ${day}`, 18 + ((day * 13) % 17) + (day % 7 < 2 ? 14 : 0))
    readers.forEach((user_id, i) => {
      const add = (kind: string, content_id: number | null): number =>
        db.insert('events', {
          kind,
          user_id,
          owner_id: ME,
          content_id,
          at: now() - day * DAY - ((i * 37) % 960) * 60_000,
        })
      // Shifts by one work per day, so the same position doesn't always meet the same work.
      const work = works[(i + day) % works.length].id
      add('view', work)
      if (i % 4 === 0) add('like', work)
      if (i % 7 === 0) add('collect', work)
      if (i % 9 === 0) add('comment', work)
      if (i % 11 === 0) add('share', work)
      if (i % 5 === 0) add('home', null)
      if (i % 16 === 0) add('follow', null)
    })
  }
}
