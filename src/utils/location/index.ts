export {
  classifyLocationError,
  isLocationPermissionDenied,
  isSystemLocationEnabled,
  type LocationProbeResult,
  probeLocationAvailability,
  requestLocationPermission,
} from './availability'
export { distanceText } from '#shared/distance'
export { getIpLocation, reverseGeocode } from './places'
export { getLocation, type LocationFix, type LocationOptions } from './position'
export {
  DEFAULT_LATITUDE,
  DEFAULT_LONGITUDE,
  getCurrentCityName,
  getProfileRegion,
  getProvinceCity,
  type ProvinceCityResult,
  reportUserLocation,
} from './userRegion'
