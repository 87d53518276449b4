import tzLookup from '@photostructure/tz-lookup'
import { timeText, type Zone } from '../http/time'

/** China has one time, also where the sun rises two hours later. */
const CHINA = ['Asia/Shanghai', 'Asia/Urumqi']

/** By whose clocks people go at a point. */
export function zoneAt(lat: number, lng: number): Zone {
  const zone = tzLookup(lat, lng)
  return CHINA.includes(zone) || !isKnown(zone) ? null : zone
}

/** Some zones are younger than the Node that runs this, which then can't tell any time there. */
function isKnown(zone: string): boolean {
  try {
    return timeText(1, zone) !== ''
  } catch {
    return false
  }
}
