// Versioned releases: each version of the app has a cache with all its files, so a page never mixes files of two
// versions. The app and its worker share their state in Cache Storage.
import { addressOf } from './address'

/** Path → SHA-256 in base64, as in the `integrity` attribute. */
export type FileHashes = Record<string, string>

export async function hashOf(file: BufferSource): Promise<string> {
  const hash = await crypto.subtle.digest('SHA-256', file)
  return btoa(String.fromCharCode(...new Uint8Array(hash)))
}

export interface Release {
  /** Name of the cache with its files. */
  cache: string
  versionCode: number
}

/** Installed update packages. */
export interface InstalledUpdates {
  /** Has shown a page at least once. */
  proven?: Release
  /** Waits for its first start, or is `tried` but not yet `proven`. */
  next?: Release & { tried?: boolean }
}

const STATE_CACHE = 'notes'
const PREFIX = 'app-'

export const cacheName = (versionCode: number, id: string): string => `${PREFIX}${versionCode}-${id}`

export const isReleaseCache = (name: string): boolean => name.startsWith(PREFIX)

export const fileOf = (cache: string, path: string): Promise<Response | undefined> =>
  caches.match(addressOf(path), { cacheName: cache })

export async function readState<T>(name: string): Promise<T | undefined> {
  const entry = await fileOf(STATE_CACHE, name)
  return entry?.json() as Promise<T> | undefined
}

export async function writeState(name: string, value: unknown): Promise<void> {
  await (await caches.open(STATE_CACHE)).put(addressOf(name), new Response(JSON.stringify(value)))
}

/** Runs `change` while no other tab or worker adds or removes releases. */
export const withReleaseLock = (change: () => Promise<void>): Promise<void> =>
  navigator.locks.request('releases', change)
