import type { PagePath, PageUrl } from './types'

/** A page's address with its query: each value is encoded once, absent and empty ones are left out. */
export function pageUrl(path: PagePath, query: Record<string, unknown>): PageUrl {
  const text = Object.entries(query)
    .filter(([, value]) => value != null && value !== '')
    .map(([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(String(value))}`)
    .join('&')
  return text ? `${path}?${text}` : path
}

/** "/pages/user/user?userId=15" in its parts; each value of the query is decoded once. */
export function parseAddress(address: string): { route: string; query: Record<string, string> } {
  const [, path, search = ''] = /^\/?([^?]*)\??(.*)$/s.exec(address)!
  const pairs = search.split('&').filter(Boolean)
  return {
    route: path,
    query: Object.fromEntries(
      pairs.map((pair) => {
        const [, name, value = ''] = /^([^=]*)=?(.*)$/s.exec(pair)!
        return [decode(name), decode(value)]
      }),
    ),
  }
}

/** Everything that `encodeURIComponent` leaves in a text, with at least one escape. */
const ENCODED = /^[\w\-.!~*'()%]*%[\da-f]{2}[\w\-.!~*'()%]*$/i

/**
 * For a value that some callers encode twice. An address with a "%" of its own stays as it is:
 * decoding it once more would spoil it.
 */
export function decodeQueryValue(text: string): string {
  return ENCODED.test(text) ? decode(text) : text
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text // a "%" that begins no escape
  }
}
