import { locationApi } from './location'

interface MapPlace {
  title?: string
  name?: string
  address?: string
  /** In metres. */
  _distance?: number
  location?: { lat: number; lng: number }
}

export interface FoundPlaces {
  data?: MapPlace[]
}

export interface FoundAddress {
  result?: { address?: string; formatted_addresses?: { recommend?: string } }
}

async function queryMapService<Reply>(path: string, parameters: object): Promise<Reply> {
  const reply = await locationApi.queryMap(path, parameters)
  if (reply?.status === 0) return reply as Reply
  throw Object.assign(new Error(reply?.message ?? 'no answer'), { status: reply?.status ?? NO_ANSWER_STATUS })
}

/** Used if there is no reply. It means an invalid key: the location picker then sends no more requests. */
const NO_ANSWER_STATUS = 111

/** Search for places and addresses, in the coordinates of Chinese maps (GCJ-02). */
export const mapApi = {
  findNear: (lat: number, lng: number) =>
    queryMapService<FoundPlaces>('/ws/place/v1/search', {
      boundary: `nearby(${lat},${lng},1000)`,
      page_size: 10,
      orderby: '_distance',
      page_index: 1,
    }),

  /** `lat` and `lng` are the middle of the map: a server without a map service puts unknown places there. */
  suggest: (keyword: string, lat: number, lng: number) =>
    queryMapService<FoundPlaces>('/ws/place/v1/suggestion', {
      keyword,
      region: '全国',
      page_size: 10,
      location: `${lat},${lng}`,
    }),

  getAddress: (lat: number, lng: number) =>
    queryMapService<FoundAddress>('/ws/geocoder/v1/', { location: `${lat},${lng}`, get_poi: 1 }),
}
