import * as storage from '@/platform/storage'
import { msSince } from '@/utils/msSince'
import { CACHE_KEYS } from '@/utils/offline/cacheKeys'
import { MINUTE_MS } from '#shared/durations'

/** A measured position of the device, such as a GPS fix. */
export interface Fix {
  latitude: number
  longitude: number
  /** In metres; 0 when unknown. */
  accuracy: number
}

export interface Place {
  province: string
  city: string
}

export interface IpPlace extends Place {
  latitude: number
  longitude: number
}

/** `ts`: when it was stored, in epoch ms. */
type Timestamped<T> = T & { ts: number }

interface LocationCacheRecord {
  /** Last fix by coordinate system. Older versions of the app also stored WGS-84. */
  coords: Record<string, Timestamped<Fix>>
  /** Places by grid cell of about 1 km. */
  geo: Record<string, Timestamped<Place>>
  ip: Timestamped<IpPlace> | null
  /** Last successful availability check. */
  probe: Timestamped<{ ok: true; type: '' }> | null
}

const STORAGE_KEY = CACHE_KEYS.location
const COORDINATE_TYPE = 'gcj02'
const MAX_CELLS = 60
const MAX_ERROR_METRES = 10_000

/** Maximum age of cached data, in ms. */
export const LOCATION_CACHE_TTL = {
  coord: 2 * MINUTE_MS,
  geo: 30 * MINUTE_MS,
  ip: 10 * MINUTE_MS,
  probe: 30_000,
}

function load(): LocationCacheRecord {
  const { coords, geo, ip = null, probe = null } = readRecord()
  return { coords: isRecord(coords) ? coords : {}, geo: isRecord(geo) ? geo : {}, ip, probe }
}

function readRecord(): Partial<LocationCacheRecord> {
  try {
    const saved = storage.get<unknown>(STORAGE_KEY)
    return Object(typeof saved === 'string' ? JSON.parse(saved) : saved)
  } catch {
    return {}
  }
}

const isRecord = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The record isn't kept in memory: it could be written back after its user has logged out. */
function save(change: Partial<LocationCacheRecord>): void {
  storage.setWithFallback(STORAGE_KEY, JSON.stringify({ ...load(), ...change }))
}

const isFresh = (entry: { ts: number } | null | undefined, maxAge: number): boolean =>
  Boolean(entry?.ts) && msSince(entry!.ts) <= maxAge

const hasName = (place: Place | null | undefined): boolean => Boolean(place?.province || place?.city)

/** The last fix, unless it is too old. */
export function cachedFix(maxAge = LOCATION_CACHE_TTL.coord): Fix | null {
  const fix = load().coords[COORDINATE_TYPE]
  if (!isFresh(fix, maxAge) || !fix.latitude || !fix.longitude) return null
  return { latitude: fix.latitude, longitude: fix.longitude, accuracy: fix.accuracy || 0 }
}

export function cacheFix({ latitude, longitude, accuracy }: Fix): void {
  if (!latitude || !longitude || accuracy > MAX_ERROR_METRES) return

  save({ coords: { [COORDINATE_TYPE]: { latitude, longitude, accuracy, ts: Date.now() } } })
}

const cellOf = (latitude: number, longitude: number): string =>
  `${latitude.toFixed(2)},${longitude.toFixed(2)}`

export function cachedPlace(latitude: number, longitude: number): Place | null {
  const place = load().geo[cellOf(latitude, longitude)]
  return hasName(place) && isFresh(place, LOCATION_CACHE_TTL.geo) ? place : null
}

export function cachePlace(latitude: number, longitude: number, place: Place): void {
  const geo = { ...load().geo, [cellOf(latitude, longitude)]: { ...place, ts: Date.now() } }
  const oldestFirst = Object.entries(geo).sort(([, a], [, b]) => a.ts - b.ts)
  save({ geo: Object.fromEntries(oldestFirst.slice(-MAX_CELLS)) })
}

export function cachedIpPlace(): IpPlace | null {
  const { ip } = load()
  return hasName(ip) && isFresh(ip, LOCATION_CACHE_TTL.ip) ? ip : null
}

export function cacheIpPlace(place: IpPlace): void {
  save({ ip: { ...place, ts: Date.now() } })
}

export function isProbeFresh(): boolean {
  const { probe } = load()
  return Boolean(probe?.ok) && msSince(probe!.ts) < LOCATION_CACHE_TTL.probe
}

export function cacheProbe(): void {
  save({ probe: { ok: true, type: '', ts: Date.now() } })
}

export function clearProbe(): void {
  if (load().probe) save({ probe: null })
}
