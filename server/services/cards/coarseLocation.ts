import { distanceKm, type Point } from '#shared/distance'

const KM_PER_DEGREE = 111
/** Height of a grid cell in degrees: 2 km. */
const CELL_DEGREES = 0.018

interface Cell {
  south: number
  west: number
  /** In degrees, increasing towards the poles. */
  width: number
}

/**
 * Location privacy: reduces a position to a grid cell of 2 km. Other users only get distances computed from
 * the cell, so trilateration finds the cell, never the exact position.
 */
function cellOf({ latitude, longitude }: Point): Cell {
  const south = Math.floor(latitude / CELL_DEGREES) * CELL_DEGREES
  const width = CELL_DEGREES / longitudeScale(south + CELL_DEGREES / 2)
  return { south, west: Math.floor(longitude / width) * width, width }
}

const longitudeScale = (latitude: number): number => Math.max(0.01, Math.cos((latitude * Math.PI) / 180))

const centerOf = ({ south, west, width }: Cell): Point => ({
  latitude: south + CELL_DEGREES / 2,
  longitude: west + width / 2,
})

/** Measured between the centers of the cells: 0 within one cell. */
export const coarseDistanceKm = (one: Point, other: Point): number =>
  Math.round(distanceKm(centerOf(cellOf(one)), centerOf(cellOf(other))))

/** Whether both positions are in the same cell or in two that touch: a border may run through an exhibition hall. */
export function areBeside(one: Point, other: Point): boolean {
  const [a, b] = [cellOf(one), cellOf(other)]
  const tolerance = CELL_DEGREES / 100
  return (
    Math.abs(a.south - b.south) < CELL_DEGREES + tolerance &&
    a.west < b.west + b.width + tolerance &&
    b.west < a.west + a.width + tolerance
  )
}

/** The distance as text: "附近" within the range in which the user looks for people. */
export function coarseDistanceText(me: Point, other: Point, rangeKm?: number): string {
  if (rangeKm && mayBeWithin(rangeKm, me, other)) return '附近'

  const km = coarseDistanceKm(me, other)
  return km ? `${km}km` : '2km内'
}

/** Whether a part of the other user's cell is within this distance. */
export function mayBeWithin(km: number, me: Point, other: Point): boolean {
  const { south, west, width } = cellOf(other)
  const nearest = {
    latitude: Math.min(Math.max(me.latitude, south), south + CELL_DEGREES),
    longitude: Math.min(Math.max(me.longitude, west), west + width),
  }
  return distanceKm(me, nearest) <= km
}

/** The bounding box, in degrees, of all positions for which `mayBeWithin` can be true. */
export function boundingBox(km: number, { latitude, longitude }: Point) {
  const high = km / KM_PER_DEGREE + 1.1 * CELL_DEGREES
  const wide = high / longitudeScale(Math.abs(latitude) + high)
  return { south: latitude - high, north: latitude + high, west: longitude - wide, east: longitude + wide }
}
