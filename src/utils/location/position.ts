import * as location from '@/platform/location'
import { logger } from '../logger'
import { watchForLogout } from '../login/accountSwitch'
import { privacy } from '../privacy'
import { withTimeout } from '../withTimeout'
import { isSystemLocationEnabled, messageOf, requestLocationPermission } from './availability'
import { cachedFix, type Fix, clearProbe, cacheFix, LOCATION_CACHE_TTL } from './cache'

export interface LocationFix extends Fix {
  cached?: true
}

export interface LocationOptions {
  /** Ignores the cache. */
  force?: boolean
  /** Maximum age of a cached fix, in ms; false ignores the cache. */
  cache?: number | false
}

const LOCATION_FIX_TIMEOUT = 20_000

let pendingFix: Promise<LocationFix> | undefined

/**
 * The device's position in GCJ-02, the coordinates of Chinese maps. Rejects without the user's consent, after
 * `timeout`, or with the platform's error.
 */
export async function getLocation(
  { force = false, cache = LOCATION_CACHE_TTL.coord }: LocationOptions = {},
  timeout = LOCATION_FIX_TIMEOUT,
): Promise<LocationFix> {
  requireConsent()
  if (pendingFix) return pendingFix

  const known = force || cache === false ? null : cachedFix(cache)
  if (known && isSystemLocationEnabled()) {
    logger.log('[location] getLocation 命中坐标缓存')
    return { ...known, cached: true }
  }

  pendingFix = takeFix(timeout).finally(() => (pendingFix = undefined))
  return pendingFix
}

function requireConsent(): void {
  if (privacy.isAgreed()) return

  logger.log('[location] 仅浏览模式，拒绝取坐标')
  throw Object.assign(new Error('privacy_browsing_only'), { code: 'PRIVACY_BROWSING' })
}

async function takeFix(timeout: number): Promise<LocationFix> {
  const hasLoggedOut = watchForLogout()
  let fix: Fix | null
  try {
    fix = await withTimeout(location.currentPosition(), timeout, null)
  } catch (error) {
    clearProbe()
    throw error
  }
  // A late position must not be used or stored after its user has logged out.
  if (!fix || hasLoggedOut()) throw new Error('getLocation:timeout')

  cacheFix(fix)
  return fix
}

/** A position for finding the user's city, after asking for permission. Inaccurate fixes are cached, too. */
export async function getGpsCoordinates(): Promise<{ latitude: number; longitude: number }> {
  requireConsent()
  const known = cachedFix()
  if (known) {
    logger.log('[location] GPS 坐标命中缓存（2 分钟内复用）')
    return known
  }

  await requestLocationPermission()
  const { latitude, longitude } = await getLocation().catch((error: unknown) => {
    throw new Error(`PERMISSION_GRANTED_BUT_FAIL: ${messageOf(error)}`)
  })
  cacheFix({ latitude, longitude, accuracy: 0 })
  return { latitude, longitude }
}
