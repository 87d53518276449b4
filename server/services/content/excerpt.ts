import { truncate } from '#shared/characters'
import { protectTypedEntities } from '#shared/htmlEntities'
import { editorHtmlToText } from '#shared/htmlText'

const MAX_CHARS = 500
/** A text of nothing but "<" takes four characters for each. */
const MAX_SOURCE_CHARS = 4 * MAX_CHARS

/** For a query: how the text of the content "c" begins. */
export const EXCERPT_SOURCE = `substr(c.body, 1, ${MAX_SOURCE_CHARS})`

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }

/** How an HTML text begins, for lists: as HTML with its lines, but without a tag in it. */
export function excerpt(html: string, maxChars = MAX_CHARS): string {
  const text = editorHtmlToText(html.slice(0, MAX_SOURCE_CHARS).replace(/(<[^>]*|&[#\w]*)$/, ''))
  const truncated = truncate(text, maxChars)
  const result = truncated.length < text.length ? `${truncated}…` : truncated
  return protectTypedEntities(result.replace(/[&<>]/g, (sign) => ENTITIES[sign]))
}
