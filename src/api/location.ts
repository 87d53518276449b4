import { clientConfig } from '@/utils/clientConfig'
import { http } from '@/utils/request'

/** Names as maps write them: "广东省", "深圳市". */
export interface NamedPlace {
  province: string
  city: string
}

/** What a map service answers, as it stands: 0 is success. */
export interface MapProxyReply<T = unknown> {
  status: number
  message?: string
  data?: T
  result?: T
}

/** Which place a point or a network address belongs to, and where the user is. */
export const locationApi = {
  reverseGeocode: (latitude: number, longitude: number) =>
    http.get<NamedPlace | undefined>('/open/durad/zhan/location', { latitude, longitude }),

  locateByIp: () => http.get<NamedPlace & { latitude: number; longitude: number }>('/open/durad/ip-location'),

  report: (latitude: number, longitude: number) =>
    http.post<null>('/open/user/location', { latitude, longitude }, { silent: true, background: true }),

  /** For `MapView`. */
  mapTiles: `${clientConfig.baseUrl}/open/map/tiles/{z}/{x}/{y}`,

  /** Passes a question on to the map service, "/ws/place/v1/search" for example. */
  queryMap: (apiPath: string, parameters: object) =>
    http.get(
      '/open/durad/zhan/tx-proxy',
      { apiPath, paramsJson: JSON.stringify(parameters) },
      { silent: true },
    ) as Promise<unknown> as Promise<MapProxyReply>,
}
