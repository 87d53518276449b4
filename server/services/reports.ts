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
