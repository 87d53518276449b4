import type { PagePath, PageUrl } from './types'

/** Builds a page's URL. Query values are encoded once; null, undefined and empty ones are omitted. */
export function pageUrl(path: PagePath, query: Record<string, unknown>): PageUrl {
  const text = Object.entries(query)
    .filter(([, value]) => value != null && value !== '')
    .map(([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(String(value))}`)
    .join('&')
  return text ? `${path}?${text}` : path
}

/** Splits a URL such as "/pages/user/user?userId=15". Query values are decoded once. */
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

/** Only characters that `encodeURIComponent` can produce, with at least one escape. */
const ENCODED = /^[\w\-.!~*'()%]*%[\da-f]{2}[\w\-.!~*'()%]*$/i

/**
 * Decodes a query value that some callers encode twice. Other values, such as URLs with escapes, stay as they are.
 */
export function decodeQueryValue(text: string): string {
  return ENCODED.test(text) ? decode(text) : text
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text // an invalid escape, such as "100%"
  }
}
