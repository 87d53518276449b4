import { clientConfig } from '@/utils/clientConfig'
import { firstImageUrl, resolveMediaUrl } from '@/utils/media/mediaUrl'

const STATIC_HOST = clientConfig.static.domain.replace(/^https?:\/\//, '')
const FULL_ADDRESS = /^((https?:)?\/\/|\/statics?\/)/

/** Some records hold their pictures as JSON text. */
function withoutJsonMarks(value: unknown): string {
  const text = String(value ?? '')
    .replace(/["'{}]/g, '')
    .trim()
  return /^(null|undefined)$/.test(text) ? '' : text
}

/** The first picture of a result; empty when it has none. */
export const pictureUrl = (value: unknown): string =>
  firstImageUrl(withoutJsonMarks(value).replaceAll(',', ';'))

/** An author's picture; empty for what is no whole address. */
export function avatarUrl(value: unknown): string {
  const pieces = withoutJsonMarks(value).split(/[;,]/)
  const path = pieces.map((piece) => piece.trim()).find(Boolean) ?? ''
  return FULL_ADDRESS.test(path) || (path && path.startsWith(STATIC_HOST)) ? resolveMediaUrl(path) : ''
}
