import { DAY_MS, MINUTE_MS } from '#shared/durations'
import type { Context } from '../../../context'
import { AUTHOR_IDS } from '../authors'

const ME = AUTHOR_IDS.planner

/** Adds a year of views, shares, homepage visits and follows. Triggers already count likes and comments. */
export function addStats({ db, now }: Context): void {
  const ownContent = db.column(
    'SELECT id FROM content WHERE user_id = ? AND public AND power = 0 ORDER BY likes DESC',
    ME,
  )
  const add = (kind: string, at: number, content_id: number | null = null): number =>
    db.insert('events', { kind, owner_id: ME, content_id, at })

  for (let day = 0; day < 365; day++) {
    const viewCount = day < 30 ? 18 + ((day * 13) % 17) + (day % 7 < 2 ? 14 : 0) : 1 + ((day * 7) % 5)
    for (let i = 0; i < viewCount; i++) {
      const at = now() - day * DAY_MS - ((i * 37) % 960) * MINUTE_MS
      add('view', at, ownContent[Math.floor((((i * i) % 97) / 97) * ownContent.length)])
      if (i % 11 === 0) add('share', at, ownContent[(day + i) % ownContent.length])
      if (i % 5 === 0) add('home', at)
    }
  }

  // Logs the views and follows that are stored as marks.
  db.run(
    `INSERT INTO events(kind, owner_id, content_id, at)
     SELECT 'view', c.user_id, c.id, m.at FROM marks m JOIN content c ON c.id = m.target_id
     WHERE m.kind = 'view' AND m.at <= ?`,
    now(),
  )
  db.run(
    `INSERT INTO events(kind, owner_id, at) SELECT 'follow', target_id, at FROM marks WHERE kind = 'follow'`,
  )
  // Some users followed and later unfollowed.
  for (let i = 0; i < 9; i++) {
    add('follow', now() - (40 + i) * DAY_MS)
    add('unfollow', now() - (i * i * 0.4 + 0.5) * DAY_MS)
  }
}
