export interface Point {
  latitude: number
  longitude: number
}

/** The Krasovsky 1940 ellipsoid, on which GCJ-02 is based. */
const SEMI_MAJOR_AXIS_M = 6378245
const ECCENTRICITY_SQUARED = 0.00669342162296594

/**
 * Converts GPS coordinates (WGS-84) to GCJ-02, the system of Chinese maps, which is shifted by a few hundred
 * metres in mainland China.
 */
export function toGcj02({ latitude, longitude }: Point): Point {
  if (!isInChina(latitude, longitude)) return { latitude, longitude }

  const { north, east } = shiftInMetres(longitude - 105, latitude - 35)
  const radians = (latitude * Math.PI) / 180
  const latitudeTerm = 1 - ECCENTRICITY_SQUARED * Math.sin(radians) ** 2
  const metresPerRadianNorth = (SEMI_MAJOR_AXIS_M * (1 - ECCENTRICITY_SQUARED)) / latitudeTerm ** 1.5
  const metresPerRadianEast = (SEMI_MAJOR_AXIS_M / Math.sqrt(latitudeTerm)) * Math.cos(radians)
  return {
    latitude: latitude + ((north / metresPerRadianNorth) * 180) / Math.PI,
    longitude: longitude + ((east / metresPerRadianEast) * 180) / Math.PI,
  }
}

/** The bounding box that maps use. */
function isInChina(latitude: number, longitude: number): boolean {
  return latitude > 0.8293 && latitude < 55.8271 && longitude > 72.004 && longitude < 137.8347
}

/** The published formula. `x` and `y` are the degrees east of 105° E and north of 35° N. */
function shiftInMetres(x: number, y: number): { north: number; east: number } {
  const wave = (phase: number, amplitude: number) => (amplitude * 2 * Math.sin(phase * Math.PI)) / 3
  const common = wave(6 * x, 20) + wave(2 * x, 20)
  const root = Math.sqrt(Math.abs(x))
  return {
    north:
      -100 +
      2 * x +
      3 * y +
      0.2 * y * y +
      0.1 * x * y +
      0.2 * root +
      common +
      wave(y, 20) +
      wave(y / 3, 40) +
      wave(y / 12, 160) +
      wave(y / 30, 320),
    east:
      300 +
      x +
      2 * y +
      0.1 * x * x +
      0.1 * x * y +
      0.1 * root +
      common +
      wave(x, 20) +
      wave(x / 3, 40) +
      wave(x / 12, 150) +
      wave(x / 30, 300),
  }
}
