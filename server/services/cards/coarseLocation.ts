import { distanceKm, type Point } from '#shared/distance'

const KM_A_DEGREE = 111
/** North to south, in degrees: 2 km. */
const SQUARE = 0.018

interface Square {
  south: number
  west: number
  /** West to east in degrees, more towards the poles. */
  width: number
}

/**
 * Somebody's place, as far as others may learn it. Whoever asks from many places finds the square, and never where in
 * it somebody is.
 */
function squareOf({ latitude, longitude }: Point): Square {
  const south = Math.floor(latitude / SQUARE) * SQUARE
  const width = SQUARE / narrowing(south + SQUARE / 2)
  return { south, west: Math.floor(longitude / width) * width, width }
}

/** How long a degree of longitude is, next to one at the equator. */
const narrowing = (latitude: number): number => Math.max(0.01, Math.cos((latitude * Math.PI) / 180))

const middleOf = ({ south, west, width }: Square): Point => ({
  latitude: south + SQUARE / 2,
  longitude: west + width / 2,
})

/** In km, from middle to middle: 0 within one square. */
export const coarseDistanceKm = (one: Point, other: Point): number =>
  Math.round(distanceKm(middleOf(squareOf(one)), middleOf(squareOf(other))))

/** How far somebody is from a user who looks for people within `reach`, in km; undefined: everywhere. */
export function distanceFrom(me: Point, other: Point, reach?: number): string {
  if (reach && mayBeWithin(reach, me, other)) return '附近'

  const km = coarseDistanceKm(me, other)
  return km ? `${km}km` : '2km内'
}

/** Whether somebody may be so near: a part of the other's square is. */
export function mayBeWithin(km: number, me: Point, other: Point): boolean {
  const { south, west, width } = squareOf(other)
  const nearest = {
    latitude: Math.min(Math.max(me.latitude, south), south + SQUARE),
    longitude: Math.min(Math.max(me.longitude, west), west + width),
  }
  return distanceKm(me, nearest) <= km
}

/** Where everybody is of whom that can be true, in degrees. */
export function boundingBox(km: number, { latitude, longitude }: Point) {
  const high = km / KM_A_DEGREE + 1.1 * SQUARE
  const wide = high / narrowing(Math.abs(latitude) + high)
  return { south: latitude - high, north: latitude + high, west: longitude - wide, east: longitude + wide }
}
