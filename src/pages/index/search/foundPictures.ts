import { clientConfig } from '@/utils/clientConfig'
import { firstImageUrl, resolveMediaUrl } from '@/utils/media/mediaUrl'

const STATIC_HOST = clientConfig.static.domain.replace(/^https?:\/\//, '')
const FULL_ADDRESS = /^((https?:)?\/\/|\/statics?\/)/

/** Removes the JSON syntax in which some records store their pictures. */
function withoutJsonMarks(value: unknown): string {
  const text = String(value ?? '')
    .replace(/["'{}]/g, '')
    .trim()
  return /^(null|undefined)$/.test(text) ? '' : text
}

/** First picture of a result; empty if it has none. */
export const pictureUrl = (value: unknown): string =>
  firstImageUrl(withoutJsonMarks(value).replaceAll(',', ';'))

/** Avatar of an author; empty if the value is no complete address. */
export function avatarUrl(value: unknown): string {
  const pieces = withoutJsonMarks(value).split(/[;,]/)
  const path = pieces.map((piece) => piece.trim()).find(Boolean) ?? ''
  return FULL_ADDRESS.test(path) || (path && path.startsWith(STATIC_HOST)) ? resolveMediaUrl(path) : ''
}
