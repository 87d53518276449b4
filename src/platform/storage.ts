const PREFIX = 'app:'

const evictors: (() => boolean)[] = []

/** What the browser doesn't take, because its store is full or blocked: it lives until the app ends. */
const fallback = new Map<string, string>(Object.entries(history.state?.held ?? {}))

/** Goes into the state of the history when the app starts anew by itself: else that would sign its user out. */
export const fallbackValues = (): Record<string, string> => Object.fromEntries(fallback)

let isReadOnly = false

/** Stops all writes of this page, for good. Other windows go on writing. */
export function freeze(): void {
  isReadOnly = true
}

/** The value under `key`, with its type; null when it is absent or cannot be read. */
export function get<T = unknown>(key: string): T | null {
  try {
    return JSON.parse(readText(key) ?? 'null') as T | null
  } catch {
    return null
  }
}

const readText = (key: string): string | null => fallback.get(key) ?? store()?.getItem(PREFIX + key) ?? null

/** Stores any JSON value. Throws when the store is full, with nothing left to give up. */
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
 * As `set`, for what the app can't go on without, such as the login or what one page hands to the next: it counts until
 * the app ends at least.
 */
export function setWithFallback(key: string, value: unknown): void {
  try {
    set(key, value)
  } catch {
    fallback.set(key, JSON.stringify(value ?? null))
  }
}

/**
 * For the owner of records that can be loaded again: on a full store `giveUpOldest` removes one of
 * them and returns true, or false when none is left. So a cache never keeps the login from being saved.
 */
export function onQuotaExceeded(evictOldest: () => boolean): void {
  evictors.push(evictOldest)
}

export function remove(key: string): void {
  if (isReadOnly) return
  fallback.delete(key)
  store()?.removeItem(PREFIX + key)
}

/** Calls `listener` when another window of the app has changed what stands under `key`. */
export function onChange(key: string, listener: () => void): void {
  window.addEventListener('storage', (change) => {
    if (change.key === PREFIX + key || change.key === null) listener() // null: everything has gone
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

/** The room taken by these records, or by all, at two bytes a character. */
export function sizeKB(counted = keys()): number {
  const characters = counted.reduce(
    (sum, key) => sum + PREFIX.length + key.length + (readText(key)?.length ?? 0),
    0,
  )
  return (characters * 2) / 1024
}

/** Null where the browser blocks it. */
function store(): Storage | null {
  try {
    return localStorage
  } catch {
    return null
  }
}
