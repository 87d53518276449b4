import type { WebSocket } from 'ws'

/** What the server announces to an open app: counts have changed, a conversation has news, or it heard a ping. */
export type Frame = { type: 'unread' } | { type: 'message'; sessionId: number } | { type: 'pong' }

/** The app pings every 25 seconds, a sleeping one once a minute: who is silent for longer has gone. */
const SILENCE_MS = 90_000

/** Who takes so little of what was sent is cut off; the app connects anew and asks for its counts. */
const BACKLOG_BYTES = 64 * 1024

/** The open websockets of every user. */
export class LiveConnections {
  private readonly sockets = new Map<number, Set<WebSocket>>()

  add(userId: number, socket: WebSocket): void {
    const own = this.sockets.get(userId) ?? new Set()
    this.sockets.set(userId, own.add(socket))
    const silence = setTimeout(() => socket.terminate(), SILENCE_MS)
    socket.on('message', () => silence.refresh())
    socket.on('close', () => {
      clearTimeout(silence)
      own.delete(socket)
      if (!own.size && this.sockets.get(userId) === own) this.sockets.delete(userId)
    })
  }

  send(userId: number, frame: Frame): void {
    for (const socket of this.sockets.get(userId) ?? []) sendFrame(socket, frame)
  }
}

export function sendFrame(socket: WebSocket, frame: Frame): void {
  if (socket.bufferedAmount > BACKLOG_BYTES) socket.terminate()
  else socket.send(JSON.stringify(frame))
}
