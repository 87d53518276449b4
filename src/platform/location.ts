import { type Point, toGcj02 } from './coordinates'
import { PlatformError } from './errors'

const TIMEOUT_MS = 30000

/** By the browser's error code: refused, no fix, too late. */
const ERROR_REASONS = ['', 'auth deny', 'location service unavailable', 'timeout']

export interface Position extends Point {
  /** In metres. */
  accuracy: number
}

/** Where the device is now, as Chinese maps count: on them users pick the places to which one measures. */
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

/** No page can ask whether the system's location switch is on; a failing fix tells. */
export function isServiceOn(): boolean {
  return true
}
