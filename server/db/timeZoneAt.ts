import { openSync, readSync } from 'node:fs'
import { createRequire } from 'node:module'
import { find, setCache } from 'geo-tz/all'
import { timeText, type TimeZone } from '../time'

/** China has one official time, also where maps show a second zone. */
const CHINA_ZONES = ['Asia/Shanghai', 'Asia/Urumqi']

/** Loads the dependencies of geo-tz in the versions that it uses itself. */
const requireFromGeoTz = createRequire(createRequire(import.meta.url).resolve('geo-tz/all'))
const Pbf = requireFromGeoTz('pbf')
const { decode } = requireFromGeoTz('geobuf')
const { lookup } = requireFromGeoTz('../data/timezones.geojson.index.json')

// geo-tz would open this file for each lookup, and fail while an update installs packages. An open file stays readable.
const bordersFile = openSync(requireFromGeoTz.resolve('../data/timezones.geojson.geo.dat'), 'r')

/** Reads the borders in one square of the map. Its key is a path in a quadtree, such as "abca". */
function bordersIn(key: string): unknown {
  const { pos, len } = [...key].reduce((square, quarter) => square[quarter], lookup)
  const bytes = Buffer.alloc(len)
  readSync(bordersFile, bytes, 0, len, pos)
  return decode(new Pbf(bytes))
}

// No cache: all borders of the world would take 200 MB of memory, and reading those around a point takes 1 ms.
setCache({ store: { get: bordersIn, set: () => {} } })

/** The time zone at a point. An area that China and others claim gets China's, which is null. */
export function timeZoneAt(lat: number, lng: number): TimeZone {
  const zones = find(lat, lng)
  return zones.some((zone) => CHINA_ZONES.includes(zone)) || !isKnown(zones[0]!) ? null : zones[0]!
}

/** False for zones that are newer than this Node.js, which can't format times there. */
function isKnown(zone: string): boolean {
  try {
    return timeText(1, zone) !== ''
  } catch {
    return false
  }
}
