import { DEFAULT_AVATAR, resolveMediaUrl } from './mediaUrl'

/** URL of the first picture that is set, or of the default avatar. */
export function resolveAvatar(first: unknown, second?: unknown): string {
  return resolveMediaUrl(cleaned(first || second), DEFAULT_AVATAR)
}

/** Some records have quotes or braces around the path. */
function cleaned(path: unknown): string {
  return String(path ?? '')
    .replace(/["'{}]/g, '')
    .trim()
}
