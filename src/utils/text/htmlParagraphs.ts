import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { decodeEntities } from '#shared/htmlEntities'
import { IMG_TAG, pickImageSrc } from './htmlImages'
import { stripTags, trimLines } from '#shared/htmlText'

/** Either a text or consecutive pictures, never both. */
export interface HtmlParagraph {
  text: string
  imgs: string[]
}

const INVISIBLE = /<(script|style)\b[\s\S]*?<\/\1\s*>|<!--[\s\S]*?-->/gi
/** Ends a paragraph. The captured `img` tags remain in the result of `split`. */
const PARAGRAPH_END = new RegExp(
  `(${IMG_TAG.source})|</(?:p|div|li|h[1-6]|tr|section|article|blockquote|figure)\\s*>|<hr(?:\\s[^>]*|/)?>|\\n\\s*\\n`,
  'gi',
)
const LINE_BREAK = /<br(?:\s[^>]*|\/)?>/gi

/** Converts an HTML description to plain texts and picture addresses, so that no script in it can run. */
export function htmlParagraphs(html: string | null | undefined): HtmlParagraph[] {
  const paragraphs: HtmlParagraph[] = []
  const pieces = (html ?? '').replace(/\r\n?/g, '\n').replace(INVISIBLE, '').split(PARAGRAPH_END)
  for (const piece of pieces) {
    if (!piece) continue
    if (piece.search(IMG_TAG) !== 0) {
      const text = plainText(piece)
      if (text) paragraphs.push({ text, imgs: [] })
      continue
    }
    const src = pickImageSrc(piece).replaceAll('&amp;', '&')
    const last = paragraphs.at(-1)
    if (src && last?.imgs.length) last.imgs.push(resolveMediaUrl(src))
    else if (src) paragraphs.push({ text: '', imgs: [resolveMediaUrl(src)] })
  }
  return paragraphs
}

function plainText(html: string): string {
  const lines = html.split(LINE_BREAK).map((line) => decodeEntities(joinLines(stripTags(line))))
  return trimLines(lines.join('\n'))
}

/** Line breaks in the source become spaces, as in a browser. Other spaces are kept. */
function joinLines(text: string): string {
  const [first = '', ...others] = text.split('\n')
  if (!others.length) return text
  return [first.trimEnd(), ...others.map((line) => line.trim())].filter(Boolean).join(' ')
}
