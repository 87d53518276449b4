import * as dialogs from '@/platform/dialogs'
import type { PageHandle } from '@/platform/navigation'
import * as network from '@/platform/network'
import { logger } from '@/utils/logger'
import { msSince } from '@/utils/msSince'

const OFFLINE_TOAST_TEXT = '网络不太顺畅，请检查网络设置'
const SERVER_FAIL_TOAST_TEXT = '服务器连接失败，请稍后重试'
const TOAST_DURATION_MS = 2500
const MIN_TOAST_INTERVAL_MS = 3000
const RECENT_FAIL_MS = 15000
/** Time after a reconnect in which requests may still fail: phones report a connection a moment before it works. */
const RECONNECT_GRACE_MS = 5000
const RECOVERY_DELAY_MS = 2000
/**
 * Minimum time between two reconnect notifications. While requests succeed and fail in turn, each reply counts as a
 * reconnect, and reloads would follow without a pause.
 */
const MIN_RECONNECT_INTERVAL_MS = 5000

export const NETWORK_SETTINGS_CONFIRM = {
  title: '开启网络',
  content: '请在系统设置中开启网络（无线局域网 / 移动数据）后重试',
  confirmText: '知道了',
  showCancel: false,
}

type Listener = (value: boolean) => void
/** `page` was in front when the request was sent: undefined if unknown, null for a background request. */
type RequestListener = (succeeded: boolean, page?: PageHandle | null) => void

const availabilityListeners = new Set<Listener>()
const requestListeners = new Set<RequestListener>()
const reconnectListeners = new Set<() => void>()

let watching = false
let deviceOffline = false
let networkType = 'unknown'
/** A request got no reply, and nothing since then suggests that the server is back. */
let serverUnreachable = false
let lastFailAt = 0
let deviceReconnectedAt = 0
let recoveryTimer: ReturnType<typeof setTimeout> | undefined
let lastReconnectAt = 0
let reconnectTimer: ReturnType<typeof setTimeout> | undefined
let lastToastAt = 0
let toastSuppressed = false
let pendingProbe: Promise<boolean> | null = null

/** Starts to watch the device's connection; further calls do nothing. */
function initNet(): void {
  if (watching) return

  watching = true
  void probeNetwork().then((offline) => logger.log('[net] 初始化完成，offline =', offline))
  try {
    network.onNetworkChange(({ connected, type }) => setDevice(!connected || type === 'none', type, true))
  } catch (error) {
    logger.warn('[net] 无法监听网络变化，仅依赖探测与请求结果:', error)
  }
}

function isOffline(): boolean {
  return deviceOffline || serverUnreachable
}

function hasRecentRequestFail(withinMs = RECENT_FAIL_MS): boolean {
  return lastFailAt > 0 && msSince(lastFailAt) <= withinMs
}

/** Asks the device, not the server, whether it is offline. Concurrent calls share one result. */
function probeNetwork(): Promise<boolean> {
  pendingProbe ??= askDevice().finally(() => (pendingProbe = null))
  return pendingProbe
}

async function askDevice(): Promise<boolean> {
  try {
    const type = await network.networkType()
    setDevice(type === 'none', type)
  } catch {
    // keeps the last known state
  }
  return deviceOffline
}

/** `isEvent`: the device has reported a change. A probe without a change says nothing about the server. */
function setDevice(offline: boolean, type: string, isEvent = false): void {
  if (deviceOffline && !offline) deviceReconnectedAt = Date.now()
  updateState(() => {
    if (!offline && (deviceOffline || isEvent)) serverUnreachable = false // a reconnect may have fixed it
    deviceOffline = offline
    networkType = type || networkType
  })
}

/** Any reply proves the connection, whatever its status. */
function markOnline(page?: PageHandle | null): void {
  updateState(() => {
    deviceOffline = false
    serverUnreachable = false
    lastFailAt = 0
  })
  notify(requestListeners, '[net] 请求结果监听器执行失败', true, page)
}

/**
 * Records a request without a reply, unless the app has aborted it. With `isQuiet`, listeners of `subscribe` show no
 * offline toast.
 */
function reportRequestFail(failure: unknown, page?: PageHandle | null, isQuiet = false): void {
  const { errMsg, message } = (failure ?? {}) as { errMsg?: string; message?: string }
  if (/abort|cancel/i.test(errMsg || message || '')) return

  const wasSuppressed = toastSuppressed
  toastSuppressed ||= isQuiet
  updateState(() => {
    deviceOffline ||= !network.isConnected() // a late reply may have reset it
    serverUnreachable = true
    lastFailAt = Date.now()
  })
  toastSuppressed = wasSuppressed
  notify(requestListeners, '[net] 请求结果监听器执行失败', false, page)

  // Right after a reconnect, a failure only counts for a moment: then, content whose reload failed is loaded again.
  if (msSince(deviceReconnectedAt) > RECONNECT_GRACE_MS) return
  clearTimeout(recoveryTimer)
  recoveryTimer = setTimeout(() => updateState(() => (serverUnreachable = false)), RECOVERY_DELAY_MS)
}

function updateState(update: () => void): void {
  const before = isOffline()
  update()
  const offline = isOffline()
  if (offline === before) return

  if (!offline) lastToastAt = 0 // the next failure shows its toast at once
  logger.log('[net] 网络可用性变化 →', offline ? '不可用（页面走离线兜底）' : '可用', '| type =', networkType)
  notify(availabilityListeners, '[net] 监听器执行失败', offline)
  clearTimeout(reconnectTimer)
  if (!offline) notifyReconnect()
}

function notifyReconnect(): void {
  const pause = MIN_RECONNECT_INTERVAL_MS - msSince(lastReconnectAt)
  if (pause > 0) {
    reconnectTimer = setTimeout(notifyReconnect, pause) // cancelled if the network fails again
    return
  }
  lastReconnectAt = Date.now()
  notify(reconnectListeners, '[net] 监听器执行失败')
}

function notify<Args extends unknown[]>(
  listeners: Set<(...args: Args) => void>,
  warning: string,
  ...args: Args
): void {
  for (const listener of [...listeners]) {
    try {
      listener(...args)
    } catch (error) {
      logger.warn(warning, error)
    }
  }
}

function addListener<Kind>(listeners: Set<Kind>, listener: Kind): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Shows the offline toast. Returns false if it is suppressed, or was shown a moment ago. */
function notifyOffline(text?: string): boolean {
  if (toastSuppressed || msSince(lastToastAt) < MIN_TOAST_INTERVAL_MS) return false

  lastToastAt = Date.now()
  dialogs.toast(text || (deviceOffline ? OFFLINE_TOAST_TEXT : SERVER_FAIL_TOAST_TEXT), {
    duration: TOAST_DURATION_MS,
  })
  return true
}

/** Connectivity state, from the device's connection and the outcome of requests. */
export const networkState = {
  OFFLINE_TOAST_TEXT,
  SERVER_FAIL_TOAST_TEXT,
  initNet,
  isOffline,
  isDeviceOffline: (): boolean => deviceOffline,
  hasRecentRequestFail,
  probeNetwork,
  confirmOffline: probeNetwork,
  markOnline,
  reportRequestFail,
  getNetworkType: (): string => networkType,
  /** Calls `listener` with `isOffline()` at each change. Returns a function that removes it. */
  subscribe: (listener: Listener) => addListener(availabilityListeners, listener),
  /** Calls `listener` when the app is online again, to reload missing content; at most every 5 s. */
  subscribeReconnect: (listener: () => void) => addListener(reconnectListeners, listener),
  /** Calls `listener` after a request: true for a reply, false for none. */
  subscribeRequest: (listener: RequestListener) => addListener(requestListeners, listener),
  notifyOffline,
  setOfflineToastSuppressed(suppressed: boolean): void {
    toastSuppressed = suppressed
  },
  isOfflineToastSuppressed: (): boolean => toastSuppressed,
}
