import * as device from '@/platform/device'
import * as location from '@/platform/location'
import * as runtime from '@/platform/runtime'
import { logger } from '../logger'
import { privacy } from '../privacy'
import { withTimeout } from '../withTimeout'
import { isProbeFresh, cacheProbe } from './cache'

export interface LocationProbeResult {
  ok: boolean
  /** Why location can't be used, for `LocationDenied`; empty if `ok`. */
  type: '' | 'privacy' | 'permission' | 'service'
}

const PERMISSION_TIMEOUT_MS = 3000

const SERVICE_ERROR =
  /system|location\s*service|not\s*enabled|disabled|switched\s*off|turn\s*on|定位服务|位置服务|定位未开启|未打开|打开定位|关闭/i
const PERMISSION_ERROR =
  /auth\s*den(y|ied)|authorize|permission|denied|not\s*determined|拒绝|未授权|没有权限|无权限/i

/** Result of the last permission check. */
let authorization: Awaited<ReturnType<typeof device.permission>> = 'unknown'

/** Checks whether location can be used, without requesting a position. `force` bypasses the cache. */
export async function probeLocationAvailability({ force = false } = {}): Promise<LocationProbeResult> {
  if (!privacy.isAgreed()) {
    logger.log('[location] 仅浏览模式，跳过定位')
    return { ok: false, type: 'privacy' }
  }
  const isFresh = isProbeFresh()
  if (isFresh && !force) {
    logger.log('[location] 定位可用性预检命中缓存（可用）')
    return { ok: true, type: '' }
  }

  if (await isLocationPermissionDenied()) return { ok: false, type: 'permission' }
  if (!isSystemLocationEnabled() || authorization === 'restricted') return { ok: false, type: 'service' }

  if (!isFresh) cacheProbe()
  return { ok: true, type: '' }
}

export async function isLocationPermissionDenied(): Promise<boolean> {
  authorization = await withTimeout(device.permission('location'), PERMISSION_TIMEOUT_MS, 'unknown')
  return authorization === 'denied'
}

/** Whether the system's location switch is on; true if it can't be read. */
export const isSystemLocationEnabled = location.isServiceOn

/**
 * Asks for the permission on Android, and rejects if the user refuses. Elsewhere, the system asks when a position is
 * requested.
 */
export async function requestLocationPermission(): Promise<void> {
  if (runtime.osName !== 'Android') return

  if (await isLocationPermissionDenied())
    throw new Error('PERMISSION_DENIED: 定位权限已被永久拒绝，请在系统设置中开启')
  if (!(await device.requestPermission('location'))) throw new Error('PERMISSION_DENIED: 定位权限被拒绝')
}

/** Why no position was found, judging by the last permission check and the error message. */
export function classifyLocationError(error: unknown): 'permission' | 'service' | 'unknown' {
  if (authorization === 'denied') return 'permission'
  if (authorization === 'restricted') return 'service'

  const text = messageOf(error)
  if (SERVICE_ERROR.test(text)) return 'service'
  return PERMISSION_ERROR.test(text) ? 'permission' : 'unknown'
}

export function messageOf(error: unknown): string {
  const { errMsg, message } = Object(error) as { errMsg?: string; message?: string }
  return errMsg || message || String(error ?? '')
}
