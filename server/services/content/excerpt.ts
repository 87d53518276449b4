import { htmlToLine } from '#rules/htmlText'
import { cut } from '#rules/characters'

const MOST = 500
/** So much of an article has as many characters beside its tags. */
const READ = 10 * MOST

/** For a query: how the text of the content "c" begins. */
export const BEGINNING = `substr(c.body, 1, ${READ})`

const REFERENCES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }

/** How an HTML text begins, for lists: as HTML on one line, without a tag in it. */
export const excerpt = (html: string, most = MOST): string =>
  cut(htmlToLine(html.slice(0, READ).replace(/<[^>]*$/, '')), most).replace(
    /[&<>]/g,
    (sign) => REFERENCES[sign],
  )
