import { http } from '@/utils/request'

/** Names as maps write them: "广东省", "深圳市". */
export interface NamedPlace {
  province: string
  city: string
}

/** Which place a point or a network address belongs to, and where the user is. */
export const locationApi = {
  placeOfPoint: (latitude: number, longitude: number) =>
    http.get<NamedPlace>('/open/durad/zhan/location', { latitude, longitude }),

  placeOfAddress: () =>
    http.get<NamedPlace & { latitude: number; longitude: number }>('/open/durad/ip-location'),

  report: (latitude: number, longitude: number) =>
    http.post<null>('/open/user/location', { latitude, longitude }),
}
