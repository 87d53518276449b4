import { clientConfig } from '@/utils/clientConfig'
import { http } from '@/utils/request'

/** Full names: "广东省", "深圳市". */
export interface NamedPlace {
  province: string
  city: string
}

/** The map service's own reply. Status 0 is success. */
export interface MapProxyReply<T = unknown> {
  status: number
  message?: string
  data?: T
  result?: T
}

/** Geocoding, geolocation by IP address, and the map service. */
export const locationApi = {
  reverseGeocode: (latitude: number, longitude: number) =>
    http.get<NamedPlace | undefined>('/open/durad/zhan/location', { latitude, longitude }),

  /** Null if the server doesn't know its place. */
  locateByIp: () =>
    http.get<(NamedPlace & { latitude: number; longitude: number }) | null>('/open/durad/ip-location'),

  report: (latitude: number, longitude: number) =>
    http.post<null>('/open/user/location', { latitude, longitude }, { silent: true, background: true }),

  /** URL template for `MapView`. */
  mapTiles: `${clientConfig.baseUrl}/open/map/tiles/{z}/{x}/{y}`,

  /** Proxy to the map service. `apiPath`: such as "/ws/place/v1/search". */
  queryMap: (apiPath: string, parameters: object) =>
    http.get(
      '/open/durad/zhan/tx-proxy',
      { apiPath, paramsJson: JSON.stringify(parameters) },
      { silent: true },
    ) as Promise<unknown> as Promise<MapProxyReply>,
}
