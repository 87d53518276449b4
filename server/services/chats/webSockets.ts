import type { WebSocket } from 'ws'

/**
 * What the server announces to an open app: counts have changed, a conversation has news, an order or what it is about
 * has moved on, a reviewer has answered, or it heard a ping.
 */
export type Frame =
  | { type: 'unread' }
  /** The user has deleted the messages from the first to the second id of `gone`, on one of their phones. */
  | { type: 'message'; sessionId: number; gone?: [number, number] }
  /** It is called otherwise, or somebody has come or gone. */
  | { type: 'group'; sessionId: number }
  | { type: 'order' }
  | { type: 'review' }
  | { type: 'pong' }

/** The app pings every 25 seconds, a sleeping one once a minute: who is silent for longer has gone. */
const HEARTBEAT_TIMEOUT_MS = 90_000

/** Close codes: for an overloaded server, and for a session that has ended. */
const TRY_LATER = 1013
export const SIGNED_OUT = 4401

/** Who takes so little of what was sent is cut off; the app connects anew and asks for its counts. */
const MAX_BACKLOG_BYTES = 64 * 1024

/** More than any number of phones and tabs; a further one is refused and tries again later. */
const MAX_SOCKETS_PER_USER = 10

/** The app sends one in 25 seconds. */
const MAX_FRAMES_PER_SECOND = 10

/** The open websockets of every user. */
export class WebSocketConnections {
  private readonly sockets = new Map<number, Map<WebSocket, () => boolean>>()

  /** `isSignedIn` is asked at each frame, unless they come in a flood, and whenever a session of the user ends. */
  add(userId: number, socket: WebSocket, isSignedIn: () => boolean): void {
    const own = this.sockets.get(userId) ?? new Map()
    if (own.size >= MAX_SOCKETS_PER_USER) return socket.close(TRY_LATER)

    this.sockets.set(userId, own.set(socket, isSignedIn))
    const heartbeatTimer = setTimeout(() => socket.terminate(), HEARTBEAT_TIMEOUT_MS)
    let second = 0
    let frames = 0
    const receive = (isMessage: boolean): void => {
      const now = Math.floor(Date.now() / 1000)
      frames = now === second ? frames + 1 : 1
      second = now
      if (frames > MAX_FRAMES_PER_SECOND) return socket.terminate()
      if (!isSignedIn()) return socket.close(SIGNED_OUT)
      heartbeatTimer.refresh()
      if (isMessage) sendFrame(socket, { type: 'pong' })
    }
    socket.on('message', () => receive(true))
    socket.on('ping', () => receive(false))
    socket.on('close', () => {
      clearTimeout(heartbeatTimer)
      own.delete(socket)
      if (!own.size && this.sockets.get(userId) === own) this.sockets.delete(userId)
    })
  }

  send(userId: number, frame: Frame): void {
    for (const socket of this.sockets.get(userId)?.keys() ?? []) sendFrame(socket, frame)
  }

  /** Ends the connections whose session has ended. */
  disconnectSignedOut(userId: number): void {
    for (const [socket, isSignedIn] of this.sockets.get(userId) ?? [])
      if (!isSignedIn()) socket.close(SIGNED_OUT)
  }
}

function sendFrame(socket: WebSocket, frame: Frame): void {
  if (socket.bufferedAmount > MAX_BACKLOG_BYTES) socket.terminate()
  else socket.send(JSON.stringify(frame))
}
