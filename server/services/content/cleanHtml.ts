import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { sentFiles } from '../files/files'

/** Maximum length, before and after cleaning: each "<" in the text becomes four characters. */
const MAX_HTML_CHARS = 100_000

const ALLOWED_TAGS = new Set(
  'p br div span b strong i em u h1 h2 h3 h4 h5 h6 ul ol li blockquote img'.split(' '),
)
const REMOVED_ELEMENTS = /<(script|style|iframe|object|template)\b[\s\S]*?(<\/\1\s*>|$)|<!--[\s\S]*?(-->|$)/gi
/** A tag with its attributes, or a single "<". The lookahead prevents backtracking into the tag name. */
const TAG = /<(\/?)([a-z][a-z0-9]*)(?![a-z0-9])((?:"[^"]*"|'[^']*'|[^'"<>])*)>|</gi
const SRC_ATTRIBUTE = /\ssrc\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"']+))/i
/** Inline images, such as stickers, keep their width. */
const WIDTH_ATTRIBUTE = /\swidth\s*=\s*["']?(\d{1,4}(?:px|%)?)["'\s/]/i

/** Maximum number of images in a text: each one costs a database query. */
const MAX_PICTURES = 500

/**
 * HTML sanitizer: keeps only plain tags and images that are stored on this server. A text that is too long is
 * refused, since cutting off its end could change its meaning.
 */
export function cleanHtml(context: Context, html: string): string {
  let pictures = 0
  checkLength(html)
  const clean = html
    .replace(REMOVED_ELEMENTS, '')
    .replace(TAG, (_tag, end = '', name = '', attributes = '') => {
      const tag = name.toLowerCase()
      if (!tag) return '&lt;'
      if (!ALLOWED_TAGS.has(tag)) return ''
      if (tag !== 'img') return `<${end}${tag}>`

      if (++pictures > MAX_PICTURES) return ''
      const source = SRC_ATTRIBUTE.exec(attributes)?.slice(1).find(Boolean) ?? ''
      const [picture] = sentFiles(context, source, 'content', () => '正文里有图片')
      const width = WIDTH_ATTRIBUTE.exec(`${attributes} `)?.[1]
      return picture ? `<img src="${picture}"${width ? ` width="${width}"` : ''}>` : ''
    })
  return checkLength(clean)
}

const checkLength = (html: string): string =>
  html.length <= MAX_HTML_CHARS ? html : fail(400, '正文过长，请删减后重试')
