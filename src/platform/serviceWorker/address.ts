/** The full address of `path` below the app's own, as caches name their entries. */
export const addressOf = (path: string): string => `${location.origin}/${encodeURI(path)}`

/** The opposite of `addressOf`; a query does not count. */
export const pathOf = (address: string): string => decodeURI(new URL(address).pathname.slice(1))
