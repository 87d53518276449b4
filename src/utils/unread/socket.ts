import * as events from '@/platform/events'
import { connectSocket, type Socket } from '@/platform/socket'
import { clientConfig } from '../clientConfig'
import { logger } from '../logger'
import { getToken, isLoggedIn } from '@/utils/login/session'

const HEARTBEAT_INTERVAL_MS = 25_000
/** Maximum silence of the server, even if the browser reports the connection as open. */
const HEARTBEAT_TIMEOUT_MS = 70_000
/** Maximum wait for a heartbeat reply when the app returns from the background. */
const RESUME_TIMEOUT_MS = 5000
const MIN_RECONNECT_DELAY_MS = 3000
const MAX_RECONNECT_DELAY_MS = 30_000

/**
 * A frame from the server. `sessionId` is the conversation of a "message" or "group", `gone` the first and
 * last id of the messages that the user has deleted there.
 */
interface UnreadSocketFrame {
  type?: unknown
  sessionId?: number
  gone?: [number, number]
}

let state: 'closed' | 'connecting' | 'open' = 'closed'
let socket: Socket | null = null
/** Guards against late events: only those of the latest connection count. */
let latestConnection = 0
let lastFrameAt = 0
let reconnectDelayMs = MIN_RECONNECT_DELAY_MS
let reconnectTimer: ReturnType<typeof setTimeout> | undefined
let heartbeatTimer: ReturnType<typeof setInterval> | undefined

events.on('bz:logout', stopUnreadSocket)

export function isUnreadSocketOpen(): boolean {
  return state === 'open'
}

/** WebSocket for news, with heartbeat. Reconnects with exponential backoff until the logout. */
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

/** Checks the connection when the app returns: in the background it may have been lost without an event. */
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
  heartbeatTimer = setInterval(sendHeartbeat, HEARTBEAT_INTERVAL_MS)
  setState('open')
  logger.log('[socket] 已连接')
  // News may have been missed while disconnected.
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

/** Schedules a reconnect. After an error, the close event counts as a second failure, which doubles the delay. */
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
