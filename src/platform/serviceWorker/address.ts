/** The full URL of a path, which is its key in the caches. */
export const addressOf = (path: string): string => `${location.origin}/${encodeURI(path)}`

/** The opposite of `addressOf`; ignores the query. */
export const pathOf = (address: string): string => decodeURI(new URL(address).pathname.slice(1))
