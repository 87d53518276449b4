import { truncate } from '#shared/characters'
import { protectTypedEntities } from '#shared/htmlEntities'
import { editorHtmlToText } from '#shared/htmlText'

const MAX = 500
/** A text of nothing but "<" takes four characters for each. */
const READ = 4 * MAX

/** For a query: how the text of the content "c" begins. */
export const EXCERPT_SOURCE = `substr(c.body, 1, ${READ})`

const REFERENCES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }

/** How an HTML text begins, for lists: as HTML with its lines, but without a tag in it. */
export function excerpt(html: string, most = MAX): string {
  const text = editorHtmlToText(html.slice(0, READ).replace(/(<[^>]*|&[#\w]*)$/, ''))
  const shown = truncate(text, most)
  const all = shown.length < text.length ? `${shown}…` : shown
  return protectTypedEntities(all.replace(/[&<>]/g, (sign) => REFERENCES[sign]))
}
