import * as dialogs from '@/platform/dialogs'
import type { PageHandle } from '@/platform/navigation'
import * as network from '@/platform/network'
import { logger } from '@/utils/logger'
import { msSince } from '@/utils/msSince'

const OFFLINE_TOAST_TEXT = '网络不太顺畅，请检查网络设置'
const SERVER_FAIL_TOAST_TEXT = '服务器连接失败，请稍后重试'
const TOAST_MS = 2500
const TOAST_INTERVAL_MS = 3000
const RECENT_FAIL_MS = 15000
/** So long after its return a connection may reach nothing yet. */
const RECONNECT_GRACE_MS = 5000
const RECOVERY_DELAY_MS = 2000
/** Where one request gets through and another doesn't, each reply is a return: retries would follow without a pause. */
const RECONNECT_INTERVAL_MS = 5000

/** The dialog for who wants to switch the network on. */
export const NETWORK_SETTINGS_CONFIRM = {
  title: '开启网络',
  content: '请在系统设置中开启网络（无线局域网 / 移动数据）后重试',
  confirmText: '知道了',
  showCancel: false,
}

type Listener = (value: boolean) => void
/** `page` is the one for which was asked: undefined when that is not known, null for what no page shows. */
type RequestListener = (succeeded: boolean, page?: PageHandle | null) => void

const availabilityListeners = new Set<Listener>()
const requestListeners = new Set<RequestListener>()
const reconnectListeners = new Set<() => void>()

let watching = false
let deviceOffline = false
let networkType = 'unknown'
/** No request has succeeded since the last one failed, on a device that kept its connection. */
let serverUnreachable = false
let lastFailAt = 0
let deviceReconnectedAt = 0
let recoveryTimer: ReturnType<typeof setTimeout> | undefined
let lastReconnectAt = 0
let reconnectTimer: ReturnType<typeof setTimeout> | undefined
let lastToastAt = 0
let toastSuppressed = false
let pendingProbe: Promise<boolean> | null = null

/** Begins to follow the device's connection; a further call does nothing. */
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

/** Asks the device, never a server. Callers that ask at the same time share one answer. */
function probeNetwork(): Promise<boolean> {
  pendingProbe ??= askDevice().finally(() => (pendingProbe = null))
  return pendingProbe
}

async function askDevice(): Promise<boolean> {
  try {
    const type = await network.networkType()
    setDevice(type === 'none', type)
  } catch {
    // the last known state stands
  }
  return deviceOffline
}

/** `isNews`: the device tells it by itself. An answer that changes nothing says nothing of the server either. */
function setDevice(offline: boolean, type: string, isEvent = false): void {
  if (deviceOffline && !offline) deviceReconnectedAt = Date.now()
  updateState(() => {
    if (!offline && (deviceOffline || isEvent)) serverUnreachable = false // a device that comes back gets a fresh chance
    deviceOffline = offline
    networkType = type || networkType
  })
}

/** Every reply proves the connection, whatever its status. */
function markOnline(page?: PageHandle | null): void {
  updateState(() => {
    deviceOffline = false
    serverUnreachable = false
    lastFailAt = 0
  })
  notify(requestListeners, '[net] 请求结果监听器执行失败', true, page)
}

/**
 * For a request without a reply. One that the app itself gave up says nothing about the network. A quiet one tells the
 * user nothing either, whoever listens.
 */
function reportRequestFail(failure: unknown, page?: PageHandle | null, isQuiet = false): void {
  const { errMsg, message } = (failure ?? {}) as { errMsg?: string; message?: string }
  if (/abort|cancel/i.test(errMsg || message || '')) return

  const wasSuppressed = toastSuppressed
  toastSuppressed ||= isQuiet
  updateState(() => {
    deviceOffline ||= !network.isConnected() // a reply may have come after the loss, and have told the contrary
    serverUnreachable = true
    lastFailAt = Date.now()
  })
  toastSuppressed = wasSuppressed
  notify(requestListeners, '[net] 请求结果监听器执行失败', false, page)

  // Phones report a connection a moment before it works: without this, what was just loaded again stays empty.
  if (msSince(deviceReconnectedAt) > RECONNECT_GRACE_MS) return
  clearTimeout(recoveryTimer)
  recoveryTimer = setTimeout(() => updateState(() => (serverUnreachable = false)), RECOVERY_DELAY_MS)
}

function updateState(update: () => void): void {
  const before = isOffline()
  update()
  const offline = isOffline()
  if (offline === before) return

  if (!offline) lastToastAt = 0 // the next loss is told at once
  logger.log('[net] 网络可用性变化 →', offline ? '不可用（页面走离线兜底）' : '可用', '| type =', networkType)
  notify(availabilityListeners, '[net] 监听器执行失败', offline)
  clearTimeout(reconnectTimer)
  if (!offline) notifyReconnect()
}

function notifyReconnect(): void {
  const pause = RECONNECT_INTERVAL_MS - msSince(lastReconnectAt)
  if (pause > 0) {
    reconnectTimer = setTimeout(notifyReconnect, pause) // unless the network goes again meanwhile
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

/** Shows the offline toast; false when it is suppressed or was shown just now. */
function notifyOffline(text?: string): boolean {
  if (toastSuppressed || msSince(lastToastAt) < TOAST_INTERVAL_MS) return false

  lastToastAt = Date.now()
  dialogs.toast(text || (deviceOffline ? OFFLINE_TOAST_TEXT : SERVER_FAIL_TOAST_TEXT), { duration: TOAST_MS })
  return true
}

/** The app's one view of connectivity, made of the device's state and the outcome of every request. */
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
  /** Calls `listener` with the new `isOffline` at each change, until the returned function is called. */
  subscribe: (listener: Listener) => addListener(availabilityListeners, listener),
  /** Calls `listener` when the app is available again, to load what is missing; not more often than every 5 s. */
  subscribeReconnect: (listener: () => void) => addListener(reconnectListeners, listener),
  /** Calls `listener` after each request: true for a reply, false for none. */
  subscribeRequest: (listener: RequestListener) => addListener(requestListeners, listener),
  notifyOffline,
  setOfflineToastSuppressed(suppressed: boolean): void {
    toastSuppressed = suppressed
  },
  isOfflineToastSuppressed: (): boolean => toastSuppressed,
}
