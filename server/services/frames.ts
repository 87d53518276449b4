import type { Context } from '../context'
import type { Frame } from './chats/live'

/** Leaves a frame for the running server, which alone has the connections: for commands. */
export const leaveFrame = ({ db }: Pick<Context, 'db'>, user_id: number, frame: Frame): void =>
  void db.insert('frames', { user_id, frame })

/** Passes on what commands have left. */
export function deliverFrames({ db, notify }: Pick<Context, 'db' | 'notify'>): void {
  const left = db.all<{ id: number; user_id: number; frame: string }>('SELECT * FROM frames ORDER BY id')
  for (const { id, user_id, frame } of left) {
    db.run('DELETE FROM frames WHERE id = ?', id)
    notify(user_id, JSON.parse(frame) as Frame)
  }
}
