import {
  DEFAULT_LATITUDE,
  DEFAULT_LONGITUDE,
  getProfileRegion,
  getProvinceCity,
  reportUserLocation,
} from '@/utils/location'
import { PROVINCE_CAPITAL_COORDS } from '#shared/provinceCapitals'

const TOLERANCE_DEGREES = 0.000001

const isSame = (one: number, other: number): boolean => Math.abs(one - other) < TOLERANCE_DEGREES

/**
 * Reports the user's position for matches nearby. If it is unknown, the capital of the province in the user's
 * profile replaces it, unless the server knows a position of the last hours.
 */
export async function saveUserLocation(): Promise<void> {
  const { latitude, longitude } = await getProvinceCity()
  const isUnknown = isSame(latitude, DEFAULT_LATITUDE) && isSame(longitude, DEFAULT_LONGITUDE)
  const place = isUnknown ? PROVINCE_CAPITAL_COORDS[getProfileRegion().province] : [latitude, longitude]
  if (place) await reportUserLocation(place[0], place[1])
}
