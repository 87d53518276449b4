import * as device from '@/platform/device'
import * as events from '@/platform/events'
import { logger } from '../logger'
import { isLoggedIn } from '@/utils/login/session'

const POLL_INTERVAL_MS = 10_000

let timer: ReturnType<typeof setInterval> | undefined
let stopWatching = () => {}

/** Polling fallback while the WebSocket is down: asks the badges to refresh their count. */
export function startUnreadPolling(intervalMs = POLL_INTERVAL_MS): void {
  stopUnreadPolling()
  if (intervalMs <= 0) return

  timer = setInterval(poll, intervalMs)
  stopWatching = device.onVisibilityChange(poll)
  logger.log('[unread] 回落轮询已启动，间隔', intervalMs, 'ms')
}

export function stopUnreadPolling(): void {
  clearInterval(timer)
  stopWatching()
}

function poll(): void {
  if (isLoggedIn() && device.isVisible()) events.emit('bz:unread-poll')
}
