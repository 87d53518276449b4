import { truncate } from '#shared/characters'
import { protectTypedEntities } from '#shared/htmlEntities'
import { editorHtmlToText } from '#shared/htmlText'

const MAX_CHARS = 500
/** A "<" takes four characters in HTML ("&lt;"). */
const MAX_SOURCE_CHARS = 4 * MAX_CHARS

/** SQL expression: the start of the text of the content "c", as input for `excerpt`. */
export const EXCERPT_SOURCE = `substr(c.body, 1, ${MAX_SOURCE_CHARS})`

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }

/** Start of an HTML text for lists. The result is HTML with line breaks, but without tags. */
export function excerpt(html: string, maxChars = MAX_CHARS): string {
  const text = editorHtmlToText(html.slice(0, MAX_SOURCE_CHARS).replace(/(<[^>]*|&[#\w]*)$/, ''))
  const truncated = truncate(text, maxChars)
  const result = truncated.length < text.length ? `${truncated}…` : truncated
  return protectTypedEntities(result.replace(/[&<>]/g, (sign) => ENTITIES[sign]))
}
