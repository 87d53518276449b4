import type { Context } from '../context'

export interface NewReport {
  type: string
  target_id: number
  reason: string
  info: string
}

export function addReport({ db, now }: Context, userId: number, report: NewReport): void {
  db.insert('reports', { ...report, user_id: userId, created_at: now() })
}

const MOST_LISTED = 100

/** For whoever looks after the place, the newest first. What is gone meanwhile has no name. */
export const latestReports = ({ db }: Pick<Context, 'db'>) =>
  db.all<{ id: number; by: string; type: string; target_id: number; name: string; reason: string }>(
    `SELECT r.id, u.nickname AS by, r.type, r.target_id, r.reason, r.info,
       CASE r.type WHEN 'lord' THEN (SELECT title FROM content WHERE id = target_id)
         WHEN 'user' THEN (SELECT nickname FROM users WHERE id = target_id)
         WHEN 'group' THEN (SELECT name FROM chats WHERE id = target_id) END AS name
     FROM reports r JOIN users u ON u.id = r.user_id ORDER BY r.id DESC LIMIT ${MOST_LISTED}`,
  )
