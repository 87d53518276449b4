/*
 * Turns coordinates or the device's IP address into short province and city names, from the cache
 * if possible and otherwise from the backend. A failed request is logged and ends in an empty
 * place, so callers see no rejection from it. Both lookups start a logout watch before their
 * request and ask it after the reply: a late answer still reaches the caller, but is not cached.
 */
import { locationApi } from '@/api/location'
import { logger } from '../logger'
import { watchForLogout } from '../login/accountSwitch'
import { privacy } from '../privacy'
import { messageOf } from './availability'
import { cachedIpPlace, cachedPlace, type IpPlace, cacheIpPlace, cachePlace, type Place } from './cache'
import { normalizeCityName, normalizeProvinceName } from './names'

const UNKNOWN_PLACE = { province: '', city: '' }

/** Reverse geocoding, cached. Returns empty texts if the place is unknown. `tag` is for the log. */
export async function reverseGeocode(latitude: number, longitude: number, tag = ''): Promise<Place> {
  // A coordinate of 0 counts as missing: (0, 116.4) returns here, before the cache or the server
  // is asked.
  if (!latitude || !longitude) {
    logger.warn('[location] 逆地理编码失败: 坐标参数为空')
    return UNKNOWN_PLACE
  }
  const known = cachedPlace(latitude, longitude)
  if (known) {
    logger.log('[location] 逆地理编码命中缓存，来源:', tag || '-', known.province, known.city)
    return { province: known.province, city: known.city }
  }

  const hasLoggedOut = watchForLogout()
  logger.log('[location] 方案1: 发起后端逆地理编码请求:', { latitude, longitude, tag })
  try {
    const place = shortNames((await locationApi.reverseGeocode(latitude, longitude)).data)
    // A reply with only a city counts as unknown and isn't cached; the IP lookup below accepts
    // either name.
    if (!place.province) {
      logger.warn('[location] 方案1返回数据无效，来源:', tag)
      return UNKNOWN_PLACE
    }
    logger.log('[location] 方案1成功，省份:', place.province, '城市:', place.city, '来源:', tag)
    if (!hasLoggedOut()) cachePlace(latitude, longitude, place)
    return place
  } catch (error) {
    logger.warn('[location] 方案1失败:', messageOf(error), '来源:', tag)
    return UNKNOWN_PLACE
  }
}

/** IP geolocation, cached. Returns empty texts and zeros if the place is unknown. */
export async function getIpLocation(): Promise<IpPlace> {
  const unknown = { ...UNKNOWN_PLACE, latitude: 0, longitude: 0 }
  if (!privacy.isAgreed()) {
    logger.log('[location] 仅浏览模式，跳过 IP 归属地')
    return unknown
  }
  const known = cachedIpPlace()
  if (known) {
    logger.log('[location] IP 归属地命中缓存:', known.province, known.city)
    return known
  }

  const hasLoggedOut = watchForLogout()
  try {
    const { data } = await locationApi.locateByIp()
    // Missing or non-numeric coordinates become 0, as `Number('x')` is NaN.
    const place = {
      ...shortNames(data),
      latitude: Number(data?.latitude) || 0,
      longitude: Number(data?.longitude) || 0,
    }
    if ((place.province || place.city) && !hasLoggedOut()) cacheIpPlace(place)
    return place
  } catch (error) {
    logger.log('[location] IP 归属地降级失败:', messageOf(error))
    return unknown
  }
}

/**
 * Accepts a missing place or missing names, which become empty texts.
 */
const shortNames = (place?: Partial<Place> | null): Place => ({
  province: normalizeProvinceName(place?.province),
  city: normalizeCityName(place?.city),
})
