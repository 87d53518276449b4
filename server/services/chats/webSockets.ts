import type { WebSocket } from 'ws'

/** Messages to open apps. Most only say what has changed, and the app reloads it. */
export type Frame =
  | { type: 'unread' }
  /** `gone`: first and last id of the messages that the user has deleted on one of their devices. */
  | { type: 'message'; sessionId: number; gone?: [number, number] }
  /** The group's name or members have changed. */
  | { type: 'group'; sessionId: number }
  | { type: 'order' }
  | { type: 'review' }
  | { type: 'pong' }

/** Heartbeat: silent connections are closed. The app pings every 25 s, in the background every 60 s. */
const HEARTBEAT_TIMEOUT_MS = 90_000

/** Close codes: too many connections, and an expired session. */
const TRY_LATER = 1013
export const SIGNED_OUT = 4401

/** Backpressure: a connection with more unsent data is closed, and the app reconnects. */
const MAX_BACKLOG_BYTES = 64 * 1024

/** More than a user's devices and tabs need. Further connections are retried later. */
const MAX_SOCKETS_PER_USER = 10

/** Flood protection: the app normally sends one frame every 25 s. */
const MAX_FRAMES_PER_SECOND = 10

/** The open WebSocket connections of all users, with heartbeat and backpressure. */
export class WebSocketConnections {
  private readonly sockets = new Map<number, Map<WebSocket, () => boolean>>()

  /** `isSignedIn` is called for each frame, except in a flood, and whenever a session of the user ends. */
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

  disconnectSignedOut(userId: number): void {
    for (const [socket, isSignedIn] of this.sockets.get(userId) ?? [])
      if (!isSignedIn()) socket.close(SIGNED_OUT)
  }
}

function sendFrame(socket: WebSocket, frame: Frame): void {
  if (socket.bufferedAmount > MAX_BACKLOG_BYTES) socket.terminate()
  else socket.send(JSON.stringify(frame))
}
