import { find, setCache } from 'geo-tz/all'
import { timeText, type Zone } from '../http/time'

/** China has one time, also where the sun rises two hours later. */
const CHINA = ['Asia/Shanghai', 'Asia/Urumqi']

// No cache: all borders of the world would fill 200 MB of memory, and reading the few around a point takes about 1 ms.
setCache({ store: { get: () => undefined, set: () => {} } })

/** The time zone at a point. Where several claim it, and China is among them, it is China's. */
export function zoneAt(lat: number, lng: number): Zone {
  const zones = find(lat, lng)
  return zones.some((zone) => CHINA.includes(zone)) || !isKnown(zones[0]!) ? null : zones[0]!
}

/** Some zones are younger than the Node that runs this, which then can't tell any time there. */
function isKnown(zone: string): boolean {
  try {
    return timeText(1, zone) !== ''
  } catch {
    return false
  }
}
