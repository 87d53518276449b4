import * as events from '@/platform/events'
import { connectSocket, type Socket } from '@/platform/socket'
import { clientConfig } from '../clientConfig'
import { logger } from '../logger'
import { getToken, isLoggedIn } from '@/utils/login/session'

const HEARTBEAT_MS = 25_000
/** A server that says nothing for so long is gone, whatever the connection claims. */
const HEARTBEAT_TIMEOUT_MS = 70_000
/** So long has a connection to answer after the app was in the background. */
const RESUME_TIMEOUT_MS = 5000
const MIN_RECONNECT_DELAY_MS = 3000
const MAX_RECONNECT_DELAY_MS = 30_000

/**
 * What the server sends; "message" and "group" also name their conversation, and a "message" the first and the last id
 * of what the user has deleted there.
 */
interface UnreadSocketFrame {
  type?: unknown
  sessionId?: number
  gone?: [number, number]
}

let state: 'closed' | 'connecting' | 'open' = 'closed'
let socket: Socket | null = null
/** Number of the connection whose events count: one that was given up may still report its end. */
let latestConnection = 0
let lastFrameAt = 0
let reconnectDelayMs = MIN_RECONNECT_DELAY_MS
let reconnectTimer: ReturnType<typeof setTimeout> | undefined
let heartbeatTimer: ReturnType<typeof setInterval> | undefined

events.on('bz:logout', stopUnreadSocket)

/** Whether the server can announce news right now. */
export function isUnreadSocketOpen(): boolean {
  return state === 'open'
}

/** Connects a signed-in user to the server's announcements, and keeps at it until the logout. */
export function startUnreadSocket(): void {
  const url = socketUrl()
  if (state !== 'closed' || !url) return

  clearTimers()
  state = 'connecting'
  const connection = ++latestConnection
  const handle =
    <T extends unknown[]>(handler: (...report: T) => void) =>
    (...report: T) => {
      if (connection === latestConnection) handler(...report)
    }

  try {
    const reports = {
      open: handle(handleOpen),
      message: handle(handleFrame),
      close: handle(() => {
        logger.log('[socket] 连接已关闭')
        handleUnreadSocketClosed()
      }),
      error: handle((error: Error) => {
        logger.log('[socket] 连接异常:', error.message)
        handleUnreadSocketClosed()
      }),
    }
    socket = connectSocket(url, reports)
  } catch {
    logger.log('[socket] 当前平台不支持 WebSocket')
    handleUnreadSocketClosed()
  }
}

/** For an app that comes back: in the background its connection may have ended without a word. */
export function resumeUnreadSocket(): void {
  startUnreadSocket()
  if (state !== 'open') return

  const [connection, pingedAt] = [latestConnection, Date.now()]
  sendHeartbeat()
  setTimeout(() => {
    if (connection !== latestConnection || state !== 'open' || lastFrameAt >= pingedAt) return

    dropConnection()
    startUnreadSocket()
  }, RESUME_TIMEOUT_MS)
}

function socketUrl(): string {
  const host = clientConfig.baseUrl.replace(/\/+$/, '').replace(/^http/i, 'ws')
  return host && isLoggedIn() ? `${host}/ws/unread?token=${encodeURIComponent(getToken())}` : ''
}

function handleOpen(): void {
  reconnectDelayMs = MIN_RECONNECT_DELAY_MS
  lastFrameAt = Date.now()
  heartbeatTimer = setInterval(sendHeartbeat, HEARTBEAT_MS)
  setState('open')
  logger.log('[socket] 已连接')
  // Whatever came while nobody listened.
  events.emit('bz:unread-changed')
  events.emit('bz:order-changed')
  events.emit('bz:reviewed')
}

function handleFrame(text: string | ArrayBuffer): void {
  lastFrameAt = Date.now()
  const frame = parseFrame(text)
  if (frame?.type === 'unread') events.emit('bz:unread-changed')
  if (frame?.type === 'order') events.emit('bz:order-changed')
  if (frame?.type === 'review') events.emit('bz:reviewed')
  if (frame?.type === 'message') events.emit('bz:message', frame)
  if (frame?.type === 'group') events.emit('bz:group-changed', frame)
}

function parseFrame(text: string | ArrayBuffer): UnreadSocketFrame | null {
  try {
    return typeof text === 'string' ? JSON.parse(text) : null
  } catch {
    return null
  }
}

function sendHeartbeat(): void {
  if (Date.now() - lastFrameAt > HEARTBEAT_TIMEOUT_MS) return dropConnection()
  try {
    socket?.send('ping')
  } catch {
    handleUnreadSocketClosed()
  }
}

function dropConnection(): void {
  logger.log('[socket] 心跳超时，准备重连')
  socket?.close()
  handleUnreadSocketClosed()
}

/** A connection may report an error and then its end: the second one waits anew, for longer. */
function handleUnreadSocketClosed(): void {
  clearTimers()
  socket = null
  setState('closed')
  reconnectTimer = setTimeout(startUnreadSocket, reconnectDelayMs)
  reconnectDelayMs = Math.min(reconnectDelayMs * 2, MAX_RECONNECT_DELAY_MS)
}

function stopUnreadSocket(): void {
  latestConnection += 1
  clearTimers()
  socket?.close()
  socket = null
  setState('closed')
}

function clearTimers(): void {
  clearTimeout(reconnectTimer)
  clearInterval(heartbeatTimer)
}

function setState(next: typeof state): void {
  const changed = (state === 'open') !== (next === 'open')
  state = next
  if (changed) events.emit('bz:socket-state', next === 'open')
}
