import * as storage from '@/platform/storage'
import { DAY_MS } from '#shared/durations'
import { CACHE_KEYS } from './cacheKeys'
import { imgCache } from '../media/imgCache'

interface OfflineCacheRecord<T = any> {
  v: number
  /** Time of saving, in epoch ms. */
  ts: number
  payload: T
}

export type CachedScreen<T> = Omit<OfflineCacheRecord<T>, 'v'> & { age: number }

/** Time without a reply after which a page that opens shows its offline cache: phones may be online in a tunnel. */
export const SLOW_LOAD_MS = 3000

const PREFIX = CACHE_KEYS.offlineLists
const CACHE_VERSION = 1
const MAX_BYTES = 204800
const MAX_AGE_MS = 7 * DAY_MS

storage.onQuotaExceeded(removeOldest)

/** Caches the first screen of a list. Returns false if it is too large or can't be stored. */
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

/**
 * Returns a record that is at most `maxAge` ms old; 0 allows any age. Image URLs are replaced with the paths of
 * their cached copies, if there are any.
 */
function read<T = any>(key: string, { maxAge = MAX_AGE_MS } = {}): CachedScreen<T> | null {
  const record = key ? parse<T>(PREFIX + key, withCachedImages) : null
  if (!record) return null

  const age = Date.now() - record.ts
  return maxAge > 0 && age > maxAge ? null : { payload: record.payload, ts: record.ts, age }
}

const withCachedImages = (_name: string, value: unknown): unknown =>
  typeof value === 'string' ? imgCache.cachedCopy(value) : value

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
    // blocked storage has nothing to read either
  }
}

function clearAll(): void {
  try {
    storageKeys().forEach((key) => storage.remove(key))
  } catch {
    // blocked storage has nothing to clear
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

/** Offline cache for the first screens of lists. When the storage is full, the oldest ones are deleted. */
export const offlineCache = { CACHE_VERSION, save, read, remove, clearAll }
