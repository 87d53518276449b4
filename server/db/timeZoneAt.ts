import { openSync, readSync } from 'node:fs'
import { createRequire } from 'node:module'
import { find, setCache } from 'geo-tz/all'
import { timeText, type TimeZone } from '../time'

/** China has one time, also where the sun rises two hours later. */
const CHINA_ZONES = ['Asia/Shanghai', 'Asia/Urumqi']

/** Requires what geo-tz requires, in the same version. */
const requireFromGeoTz = createRequire(createRequire(import.meta.url).resolve('geo-tz/all'))
const Pbf = requireFromGeoTz('pbf')
const { decode } = requireFromGeoTz('geobuf')
const { lookup } = requireFromGeoTz('../data/timezones.geojson.index.json')

// geo-tz would open this file for each point, and fail while an update installs packages. Open, it stays readable.
const bordersFile = openSync(requireFromGeoTz.resolve('../data/timezones.geojson.geo.dat'), 'r')

/** The borders in one square of the map, which its key names quarter by quarter: "abca". */
function bordersIn(key: string): unknown {
  const { pos, len } = [...key].reduce((square, quarter) => square[quarter], lookup)
  const bytes = Buffer.alloc(len)
  readSync(bordersFile, bytes, 0, len, pos)
  return decode(new Pbf(bytes))
}

// Nothing is cached: all borders of the world would fill 200 MB of memory, and reading the few around a point takes about 1 ms.
setCache({ store: { get: bordersIn, set: () => {} } })

/** The time zone at a point. Where several claim it, and China is among them, it is China's. */
export function timeZoneAt(lat: number, lng: number): TimeZone {
  const zones = find(lat, lng)
  return zones.some((zone) => CHINA_ZONES.includes(zone)) || !isKnown(zones[0]!) ? null : zones[0]!
}

/** Some zones are younger than the Node that runs this, which then can't tell any time there. */
function isKnown(zone: string): boolean {
  try {
    return timeText(1, zone) !== ''
  } catch {
    return false
  }
}
