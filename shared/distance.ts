/**
 * Computes the distance between two points, given in degrees, along the surface of a spherical
 * earth, and formats it with one decimal below 10 km.
 */
export interface Point {
  latitude: number
  longitude: number
}

const EARTH_DIAMETER_KM = 12_742

/** Straight-line distance: "0.4km", "12km". */
export function distanceText(from: Point, to: Point): string {
  const km = distanceKm(from, to)
  return `${km.toFixed(km < 10 ? 1 : 0)}km`
}

export function distanceKm(from: Point, to: Point): number {
  const radians = (degrees: number): number => (degrees * Math.PI) / 180
  const haversine = (a: number, b: number): number => Math.sin(radians(b - a) / 2) ** 2
  const h =
    haversine(from.latitude, to.latitude) +
    Math.cos(radians(from.latitude)) *
      Math.cos(radians(to.latitude)) *
      haversine(from.longitude, to.longitude)
  // The haversine formula doubles the arctangent; using the diameter instead of the radius
  // includes that factor.
  return EARTH_DIAMETER_KM * Math.atan2(Math.sqrt(h), Math.sqrt(1 - h))
}
