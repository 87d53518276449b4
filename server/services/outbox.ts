import type { Context } from '../context'
import type { Frame } from './chats/webSockets'

/** Leaves a frame for the running server, which alone has the connections: for commands. */
export const queueFrame = ({ db }: Pick<Context, 'db'>, user_id: number, frame: Frame): void =>
  void db.insert('frames', { user_id, frame })

/** Passes on what commands have left. */
export function sendQueuedFrames({ db, pushFrame }: Pick<Context, 'db' | 'pushFrame'>): void {
  const queued = db.all<{ id: number; user_id: number; frame: string }>('SELECT * FROM frames ORDER BY id')
  for (const { id, user_id, frame } of queued) {
    db.run('DELETE FROM frames WHERE id = ?', id)
    pushFrame(user_id, JSON.parse(frame) as Frame)
  }
}
