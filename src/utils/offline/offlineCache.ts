import * as storage from '@/platform/storage'
import { DAY_MS } from '#shared/durations'
import { CACHE_KEYS } from './cacheKeys'
import { imgCache } from '../media/imgCache'

/** What is stored, as JSON text. */
interface OfflineCacheRecord<T = any> {
  v: number
  /** When it was saved, in ms. */
  ts: number
  payload: T
}

export type OfflinePage<T> = Omit<OfflineCacheRecord<T>, 'v'> & { age: number }

const PREFIX = CACHE_KEYS.offlineLists
const CACHE_VERSION = 1
const MAX_BYTES = 204800
const MAX_AGE_MS = 7 * DAY_MS

storage.onQuotaExceeded(removeOldest)

/** Keeps the first screen of a list; false when it is too large or cannot be stored. */
function save(key: string, payload: unknown): boolean {
  if (!key) return false
  try {
    const text = JSON.stringify({ v: CACHE_VERSION, ts: Date.now(), payload })
    if (text.length * 2 > MAX_BYTES) return false
    storage.set(PREFIX + key, text)
    return true
  } catch {
    return false
  }
}

/** What was kept at most `maxAge` ms ago; 0 takes a record of any age. Its pictures come from the device where they lie there. */
function read<T = any>(key: string, { maxAge = MAX_AGE_MS } = {}): OfflinePage<T> | null {
  const record = key ? parse<T>(PREFIX + key, withCachedImages) : null
  if (!record) return null

  const age = Date.now() - record.ts
  return maxAge > 0 && age > maxAge ? null : { payload: record.payload, ts: record.ts, age }
}

const withCachedImages = (_name: string, value: unknown): unknown =>
  typeof value === 'string' ? imgCache.keptCopy(value) : value

function parse<T>(
  storageKey: string,
  revive?: (name: string, value: unknown) => unknown,
): OfflineCacheRecord<T> | null {
  try {
    const record = JSON.parse(storage.get<string>(storageKey) ?? 'null', revive)
    return record?.v === CACHE_VERSION && record.ts ? record : null
  } catch {
    return null
  }
}

function remove(key: string): void {
  try {
    storage.remove(PREFIX + key)
  } catch {
    // a blocked store holds nothing to read either
  }
}

function clearAll(): void {
  try {
    storageKeys().forEach((key) => storage.remove(key))
  } catch {
    // as above
  }
}

function removeOldest(): boolean {
  const savedAt = (key: string) => parse(key)?.ts ?? 0
  const [oldest] = storageKeys().sort((a, b) => savedAt(a) - savedAt(b))
  if (oldest) storage.remove(oldest)
  return oldest !== undefined
}

function storageKeys(): string[] {
  return storage.keys().filter((key) => key.startsWith(PREFIX))
}

/** The first screens of lists, shown when the network fails. They are the first to go on a full store. */
export const offlineCache = { CACHE_VERSION, save, read, remove, clearAll }
