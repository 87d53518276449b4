import { type Point, toGcj02 } from './coordinates'
import { PlatformError } from './errors'

const TIMEOUT_MS = 30000

/** Indexed by the `code` of a `GeolocationPositionError`. */
const ERROR_REASONS = ['', 'auth deny', 'location service unavailable', 'timeout']

export interface Position extends Point {
  /** In metres. */
  accuracy: number
}

/** The device's position in GCJ-02, since the places to which distances are measured were picked on Chinese maps. */
export function currentPosition(): Promise<Position> {
  return new Promise((resolve, reject) => {
    const fail = (reason: string) => reject(new PlatformError('currentPosition', reason))
    if (!navigator.geolocation) return fail('location service unavailable')

    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude, accuracy } }) =>
        resolve({ ...toGcj02({ latitude, longitude }), accuracy }),
      ({ code }) => fail(ERROR_REASONS[code]!),
      { enableHighAccuracy: true, timeout: TIMEOUT_MS },
    )
  })
}

/** Always true: a page can't read the system's location switch. */
export function isServiceOn(): boolean {
  return true
}
