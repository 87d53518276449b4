import { distanceKm, type Point } from '#shared/distance'

const KM_PER_DEGREE = 111
/** North to south, in degrees: 2 km. */
const CELL_DEGREES = 0.018

interface Cell {
  south: number
  west: number
  /** West to east in degrees, more towards the poles. */
  width: number
}

/**
 * Somebody's place, as far as others may learn it. Whoever asks from many places finds the square, and never where in
 * it somebody is.
 */
function cellOf({ latitude, longitude }: Point): Cell {
  const south = Math.floor(latitude / CELL_DEGREES) * CELL_DEGREES
  const width = CELL_DEGREES / longitudeScale(south + CELL_DEGREES / 2)
  return { south, west: Math.floor(longitude / width) * width, width }
}

/** How long a degree of longitude is, next to one at the equator. */
const longitudeScale = (latitude: number): number => Math.max(0.01, Math.cos((latitude * Math.PI) / 180))

const centerOf = ({ south, west, width }: Cell): Point => ({
  latitude: south + CELL_DEGREES / 2,
  longitude: west + width / 2,
})

/** In km, from middle to middle: 0 within one square. */
export const coarseDistanceKm = (one: Point, other: Point): number =>
  Math.round(distanceKm(centerOf(cellOf(one)), centerOf(cellOf(other))))

/** How far somebody is from a user who looks for people within `reach`, in km; undefined: everywhere. */
export function distanceFrom(me: Point, other: Point, rangeKm?: number): string {
  if (rangeKm && mayBeWithin(rangeKm, me, other)) return '附近'

  const km = coarseDistanceKm(me, other)
  return km ? `${km}km` : '2km内'
}

/** Whether somebody may be so near: a part of the other's square is. */
export function mayBeWithin(km: number, me: Point, other: Point): boolean {
  const { south, west, width } = cellOf(other)
  const nearest = {
    latitude: Math.min(Math.max(me.latitude, south), south + CELL_DEGREES),
    longitude: Math.min(Math.max(me.longitude, west), west + width),
  }
  return distanceKm(me, nearest) <= km
}

/** Where everybody is of whom that can be true, in degrees. */
export function boundingBox(km: number, { latitude, longitude }: Point) {
  const high = km / KM_PER_DEGREE + 1.1 * CELL_DEGREES
  const wide = high / longitudeScale(Math.abs(latitude) + high)
  return { south: latitude - high, north: latitude + high, west: longitude - wide, east: longitude + wide }
}
