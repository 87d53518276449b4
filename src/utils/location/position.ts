import * as location from '@/platform/location'
import { logger } from '../logger'
import { privacy } from '../privacy'
import { within } from '../within'
import { isSystemLocationEnabled, messageOf, requestLocationPermission } from './availability'
import { cachedFix, type Fix, forgetProbe, keepFix, LOCATION_CACHE_TTL } from './cache'

export interface LocationFix extends Fix {
  type?: string
  cached?: true
}

export interface LocationOptions {
  /** Takes a new fix in any case. */
  force?: boolean
  /** How old a known fix may be, in ms; false takes none. */
  cache?: number | false
  /** As satellites count, or as Chinese maps do, on which users pick their places. */
  type?: 'wgs84' | 'gcj02'
}

const LOCATION_FIX_TIMEOUT = 20_000

/** One for each coordinate type: a map must not get the fix that a form is waiting for. */
const inFlight = new Map<string, Promise<LocationFix>>()

/** Where the device is. Rejects without the user's consent, too late, or with what the platform says. */
export async function getLocation(
  { force = false, cache = LOCATION_CACHE_TTL.coord, type = 'wgs84' }: LocationOptions = {},
  timeout = LOCATION_FIX_TIMEOUT,
): Promise<LocationFix> {
  requireConsent()
  const running = inFlight.get(type)
  if (running) return running

  const known = force || cache === false ? null : cachedFix(type, cache)
  if (known && isSystemLocationEnabled()) {
    logger.log('[location] getLocation 命中坐标缓存, type=', type)
    return { ...known, type, cached: true }
  }

  const fix = takeFix(type, timeout).finally(() => inFlight.delete(type))
  inFlight.set(type, fix)
  return fix
}

function requireConsent(): void {
  if (privacy.isAgreed()) return

  logger.log('[location] 仅浏览模式，拒绝取坐标')
  throw Object.assign(new Error('privacy_browsing_only'), { code: 'PRIVACY_BROWSING' })
}

async function takeFix(type: 'wgs84' | 'gcj02', timeout: number): Promise<LocationFix> {
  let fix: Fix | null
  try {
    fix = await within(location.currentPosition({ type }), timeout, null)
  } catch (error) {
    forgetProbe()
    throw error
  }
  if (!fix) throw new Error('getLocation:timeout')

  keepFix(type, fix)
  return fix
}

/** A rough position, which may also be a coarse one, after asking for the permission. */
export async function getGpsCoordinates(): Promise<{ latitude: number; longitude: number }> {
  requireConsent()
  const known = cachedFix('wgs84')
  if (known) {
    logger.log('[location] GPS 坐标命中缓存（2 分钟内复用）')
    return known
  }

  await requestLocationPermission()
  const { latitude, longitude } = await getLocation().catch((error: unknown) => {
    throw new Error(`PERMISSION_GRANTED_BUT_FAIL: ${messageOf(error)}`)
  })
  keepFix('wgs84', { latitude, longitude, accuracy: 0 })
  return { latitude, longitude }
}
