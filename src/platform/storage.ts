const PREFIX = 'app:'

const evictors: (() => boolean)[] = []

/** Values that the browser didn't store, because its storage is full or blocked. They last until the app ends. */
const fallback = new Map<string, string>(Object.entries(history.state?.held ?? {}))

/** `restart` passes these through `history.state`: otherwise it would sign the user out. */
export const fallbackValues = (): Record<string, string> => Object.fromEntries(fallback)

let isReadOnly = false

/** Ignores all further changes by this window until it reloads. Other windows can still write. */
export function freeze(): void {
  isReadOnly = true
}

/** The stored JSON value; null if it is missing or unreadable. */
export function get<T = unknown>(key: string): T | null {
  try {
    return JSON.parse(readText(key) ?? 'null') as T | null
  } catch {
    return null
  }
}

const readText = (key: string): string | null => fallback.get(key) ?? store()?.getItem(PREFIX + key) ?? null

/** Stores a JSON value. Throws if the storage is full and nothing can be evicted. */
export function set(key: string, value: unknown): void {
  if (isReadOnly) return
  const text = JSON.stringify(value ?? null)
  const browserStore = store()
  if (!browserStore) return void fallback.set(key, text)

  for (;;) {
    try {
      browserStore.setItem(PREFIX + key, text)
      fallback.delete(key)
      return
    } catch (error) {
      const isFull = (error as DOMException).name === 'QuotaExceededError'
      if (!isFull || !evictors.some((evict) => evict())) throw error
    }
  }
}

/**
 * Like `set`, for values that the app can't do without, such as the login: if they can't be stored, they stay in memory
 * until the app ends.
 */
export function setWithFallback(key: string, value: unknown): void {
  try {
    set(key, value)
  } catch {
    fallback.set(key, JSON.stringify(value ?? null))
  }
}

/**
 * Registers a cache for eviction: when the storage is full, `evictOldest` removes one record, or returns
 * false if none is left. So a cache never keeps the login from being saved.
 */
export function onQuotaExceeded(evictOldest: () => boolean): void {
  evictors.push(evictOldest)
}

export function remove(key: string): void {
  if (isReadOnly) return
  fallback.delete(key)
  store()?.removeItem(PREFIX + key)
}

/** Reports changes by other windows. */
export function onChange(key: string, listener: () => void): void {
  window.addEventListener('storage', (change) => {
    if (change.key === PREFIX + key || change.key === null) listener() // null: all was cleared
  })
}

export function clear(): void {
  keys().forEach(remove)
}

export function keys(): string[] {
  const stored = Object.keys(store() ?? {})
    .filter((key) => key.startsWith(PREFIX))
    .map((key) => key.slice(PREFIX.length))
  return [...new Set([...stored, ...fallback.keys()])]
}

/** Size of these records, or of all, at two bytes per character. */
export function sizeKB(counted = keys()): number {
  const characters = counted.reduce(
    (sum, key) => sum + PREFIX.length + key.length + (readText(key)?.length ?? 0),
    0,
  )
  return (characters * 2) / 1024
}

/** The browser's storage; null if it is blocked. */
function store(): Storage | null {
  try {
    return localStorage
  } catch {
    return null
  }
}
