import type { WebSocket } from 'ws'

/** What the server announces to an open app: counts have changed, or a conversation has news. */
export type Frame = { type: 'unread' } | { type: 'message'; sessionId: number }

/** The open websockets of every user. */
export class LiveConnections {
  private readonly sockets = new Map<number, Set<WebSocket>>()

  add(userId: number, socket: WebSocket): void {
    const own = this.sockets.get(userId) ?? new Set()
    this.sockets.set(userId, own.add(socket))
    socket.on('close', () => {
      own.delete(socket)
      if (!own.size && this.sockets.get(userId) === own) this.sockets.delete(userId)
    })
  }

  send(userId: number, frame: Frame): void {
    for (const socket of this.sockets.get(userId) ?? []) socket.send(JSON.stringify(frame))
  }
}
