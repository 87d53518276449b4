import type { Context } from '../context'
import type { Frame } from './chats/webSockets'

/** Outbox for admin commands: stores a frame for the running server, which has the WebSocket connections. */
export const queueFrame = ({ db }: Pick<Context, 'db'>, user_id: number, frame: Frame): void =>
  void db.insert('frames', { user_id, frame })

/** Background job: sends the frames that admin commands have stored. */
export function sendQueuedFrames({ db, pushFrame }: Pick<Context, 'db' | 'pushFrame'>): void {
  const queued = db.all<{ id: number; user_id: number; frame: string }>('SELECT * FROM frames ORDER BY id')
  for (const { id, user_id, frame } of queued) {
    db.run('DELETE FROM frames WHERE id = ?', id)
    pushFrame(user_id, JSON.parse(frame) as Frame)
  }
}
