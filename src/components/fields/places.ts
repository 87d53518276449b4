import type { FoundPlaces } from '@/api/map'

/** A chosen place, in the coordinates of Chinese maps (GCJ-02). */
export interface MarkedPlace {
  name: string
  address: string
  lat: number
  lng: number
}

/** An entry of the location picker. A point has no name until its address is known. */
export interface LocationItem extends MarkedPlace {
  /** Shown instead of a missing name. */
  label?: string
  /** Formatted, such as "1.2km"; empty if unknown. */
  distance: string
}

const KM = 1000

function metresText(metres: number | undefined): string {
  if (metres === undefined || !(metres >= 0)) return ''
  return metres < KM ? `${Math.trunc(metres)}m` : `${(metres / KM).toFixed(1)}km`
}

export const placesFromReply = ({ data }: FoundPlaces): LocationItem[] =>
  (data ?? []).map(({ title, name, address = '', _distance, location }) => ({
    name: title || name || address,
    address,
    distance: metresText(_distance),
    lat: location?.lat ?? 0,
    lng: location?.lng ?? 0,
  }))

const KEY_DIGITS = 6

export const placeKey = ({ lat, lng, name, address }: MarkedPlace): string =>
  [lat.toFixed(KEY_DIGITS), lng.toFixed(KEY_DIGITS), name, address].join('|')

/** Compares only the coordinates, because a point gets its address later. */
export const isSamePoint = (one: LocationItem | null, other: LocationItem | null): boolean =>
  one?.lat === other?.lat && one?.lng === other?.lng

/** Puts a place at the start of the list, without a duplicate. */
export function withFirst(place: LocationItem | null, list: LocationItem[]): LocationItem[] {
  if (!place) return list
  const key = placeKey(place)
  return [place, ...list.filter((other) => placeKey(other) !== key)]
}

export const coordinatesText = (lat: number, lng: number): string => `${lat.toFixed(4)}, ${lng.toFixed(4)}`

/** Whether the map service refuses all requests, for example because of an invalid key. */
export function isMapServiceRefusal(error: unknown): boolean {
  const { status, message = '' } = (error ?? {}) as { status?: number; message?: string }
  return status === 111 || status === 112 || /签名|sign|key/i.test(message)
}
