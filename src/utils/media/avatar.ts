import { DEFAULT_AVATAR, resolveMediaUrl } from './mediaUrl'

/** The first of two stored pictures that is given at all; the default one when that holds nothing usable. */
export function resolveAvatar(first: unknown, second?: unknown): string {
  return resolveMediaUrl(cleaned(first || second), DEFAULT_AVATAR)
}

/** Some records hold the path inside quotes or braces. */
function cleaned(path: unknown): string {
  return String(path ?? '')
    .replace(/["'{}]/g, '')
    .trim()
}
