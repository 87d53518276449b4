const PUBLIC_PREFIXES = [
  '/pages/guide/',
  '/pages/index/',
  '/pages/login/',
  '/pages/durad/',
  '/pages/create/list_shouji_xinxi',
  '/pages/create/list_gongxiang_xinxi',
]
const PERSONAL_PREFIXES = [
  '/pages/mine/',
  '/pages/create/',
  '/pages/messages/',
  '/pages/post/',
  '/pages/renzheng/',
]

/** Whether a page requires a login; `path` begins with "/" and has no query. */
export function isAuthRequired(path: string): boolean {
  const isUnder = (prefix: string) => path.startsWith(prefix)
  return !PUBLIC_PREFIXES.some(isUnder) && PERSONAL_PREFIXES.some(isUnder)
}

/**
 * Decodes the path to open after a login, which may have been URL-encoded several times. Query values stay
 * encoded, because an "&" in a search word would end the value.
 */
export function normalizeRedirectPath(path: string): string {
  let address = path
  for (let round = 0; round < 3 && /%[0-9a-f]{2}/i.test(address.split('?')[0]); round++) {
    try {
      address = decodeURIComponent(address)
    } catch {
      break
    }
  }
  return !address || address.startsWith('/') || /^https?:\/\//i.test(address) ? address : `/${address}`
}
