import { decodeEntities } from './htmlEntities'

/** Requires a tag name or "!", so that "3 < 5 > 2" and "<anna@firm.com>" stay text. */
const TAG = /<(?:!|\/?[a-z][\w:-]*(?=\s|\/?>))[^>]*>/gi
const LINE_START = /<(br|p)(\s[^>]*|\/)?>/gi

const LINE_BREAK = /<br(\s[^>]*|\/)?>/gi
const BLOCK = /<\/?(p|div|li|h[1-6]|tr|section|blockquote)(\s[^>]*|\/)?>/gi
/** Texts are rarely escaped more often than this. */
const MAX_DECODE_ROUNDS = 3

/**
 * Searches only up to the last ">". Behind it, each "<" would make the pattern scan the rest of the text: quadratic
 * time, which is seconds for a text of nothing but "<".
 */
function replaceTags(html: string, tag: RegExp, replacement: string): string {
  const end = html.lastIndexOf('>') + 1
  return html.slice(0, end).replace(tag, replacement) + html.slice(end)
}

/** Removes or replaces tags. Entities such as "&lt;" stay. */
export const stripTags = (html: string, replacement = ''): string => replaceTags(html, TAG, replacement)

/** The lines of an HTML text as plain text, without blank ones. */
export function htmlToParagraphs(html: string | null | undefined): string[] {
  const source = (html ?? '').split('\n').map((line, i) => (i ? line.trimStart() : line)) // drops indentation
  return decodeEntities(stripTags(replaceTags(source.join('\n'), LINE_START, '\n')))
    .split('\n')
    .filter((line) => line.trim())
}

/** Removes blank lines around a text. The indent of its first line stays. */
export const trimLines = (text: string): string => text.replace(/^\s*\n/, '').trimEnd()

/** An HTML text as plain text on one line. */
export function htmlToLine(html: string | null | undefined): string {
  const text = replaceTags(replaceTags(html ?? '', LINE_BREAK, ' '), BLOCK, ' ')
  return decodeEntities(stripTags(text)).replace(/\s+/g, ' ').trim()
}

/** HTML from the app's editor as plain text with line breaks. A "<b>" that the user typed as text stays. */
export function editorHtmlToText(html: string): string {
  const text = replaceTags(html, LINE_BREAK, '\n').replace(/<\/p\s*>/gi, '\n')
  return trimLines(decodeEntities(stripTags(text)).replace(/\n{3,}/g, '\n\n'))
}

/** Any HTML, even if escaped several times, as plain text with line breaks. */
export function htmlToText(value: unknown): string {
  const original = String(value ?? '')
  if (!/[<&]/.test(original)) return original

  let text = original
  for (let round = 0; round < MAX_DECODE_ROUNDS; round++) {
    const before = text
    text = stripTags(replaceTags(replaceTags(decodeEntities(text), LINE_BREAK, '\n'), BLOCK, '\n'))
    if (text === before) break
  }
  return text.replace(/\n{3,}/g, '\n\n').trim()
}
