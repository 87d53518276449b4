import { locationApi } from '@/api/location'
import { logger } from '../logger'
import { getUserInfo } from '@/utils/login/session'
import { withTimeout } from '../withTimeout'
import { messageOf } from './availability'
import type { IpPlace, Place } from './cache'
import { normalizeCityName, normalizeProvinceName } from './names'
import { reverseGeocode } from './places'
import { getGpsCoordinates } from './position'

export type ProvinceCityResult = IpPlace

/** Position of Beijing, used if the user's position is unknown. */
export const DEFAULT_LATITUDE = 39.9042
export const DEFAULT_LONGITUDE = 116.4074

const CITY_TIMEOUT_MS = 4000

/** The city or province where the user is now, to show with posts and comments; empty if it isn't found in time. */
export function getCurrentCityName(timeout = CITY_TIMEOUT_MS): Promise<string> {
  return withTimeout(findCity(), timeout, '')
}

async function findCity(): Promise<string> {
  try {
    const { latitude, longitude } = await getGpsCoordinates()
    if (!latitude || !longitude) return ''

    const { province, city } = await reverseGeocode(latitude, longitude)
    return city || province
  } catch (error) {
    logger.log('[location] 取当前城市失败:', messageOf(error))
    return ''
  }
}

/** The user's current region, or else the one in their profile, or else Beijing. */
export async function getProvinceCity(): Promise<ProvinceCityResult> {
  const profile = getProfileRegion()
  try {
    const { latitude, longitude } = await getGpsCoordinates()
    const found = await reverseGeocode(latitude, longitude)
    const { province, city } = found.province
      ? found
      : { province: profile.province || '北京', city: found.city || profile.city }
    const result = { latitude, longitude, province, city }
    logger.log('[location] 定位完成:', JSON.stringify(result))
    return result
  } catch (error) {
    const message = messageOf(error)
    logger.warn('[location] GPS 定位失败:', message)
    if (message.startsWith('PERMISSION_DENIED'))
      logger.log('[location] 权限被拒绝，直接走用户资料/默认位置降级')
    return fallbackRegion(profile)
  }
}

function fallbackRegion(profile: Place): ProvinceCityResult {
  const place = profile.province ? profile : { province: '北京', city: '北京' }
  const result = { latitude: DEFAULT_LATITUDE, longitude: DEFAULT_LONGITUDE, ...place }
  logger.log(
    profile.province ? '[location] 用户资料降级结果:' : '[location] 降级结果:',
    JSON.stringify(result),
  )
  return result
}

export function getProfileRegion(): Place {
  const { province, city } = Object(getUserInfo()) as Partial<Place>
  return { province: normalizeProvinceName(province), city: normalizeCityName(city) }
}

/** Sends the user's position to the server. Failures are ignored. */
export async function reportUserLocation(latitude: number, longitude: number): Promise<void> {
  if (!latitude || !longitude) return

  await locationApi.report(latitude, longitude).catch(() => {})
}
