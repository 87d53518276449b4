import { decodeEntities } from './htmlEntities'

/** A name or "!" must follow: neither "3 < 5 > 2" nor "<anna@firm.com>" holds a tag. */
const TAG = /<(?:!|\/?[a-z][\w:-]*(?=\s|\/?>))[^>]*>/gi
const LINE_START = /<(br|p)(\s[^>]*|\/)?>/gi

const LINE_BREAK = /<br(\s[^>]*|\/)?>/gi
const BLOCK = /<\/?(p|div|li|h[1-6]|tr|section|blockquote)(\s[^>]*|\/)?>/gi
/** Texts that were escaped more often than that are rare. */
const MAX_DECODE_ROUNDS = 3

/**
 * Behind the last ">" there is no tag. Who looked there would read the rest of the text again for each "<" in it,
 * which takes seconds when somebody has written nothing else.
 */
function replaceTags(html: string, tag: RegExp, replacement: string): string {
  const end = html.lastIndexOf('>') + 1
  return html.slice(0, end).replace(tag, replacement) + html.slice(end)
}

/** Removes the tags, or puts `instead` in their place. References such as "&lt;" stay. */
export const stripTags = (html: string, replacement = ''): string => replaceTags(html, TAG, replacement)

/** The lines of an HTML text as they were typed, without those that are blank. */
export function htmlToParagraphs(html: string | null | undefined): string[] {
  const source = (html ?? '').split('\n').map((line, i) => (i ? line.trimStart() : line)) // its own indents say nothing
  return decodeEntities(stripTags(replaceTags(source.join('\n'), LINE_START, '\n')))
    .split('\n')
    .filter((line) => line.trim())
}

/** A text without blank lines around it. The indent of its first line stays. */
export const trimLines = (text: string): string => text.replace(/^\s*\n/, '').trimEnd()

/** An HTML text on one line. */
export function htmlToLine(html: string | null | undefined): string {
  const text = replaceTags(replaceTags(html ?? '', LINE_BREAK, ' '), BLOCK, ' ')
  return decodeEntities(stripTags(text)).replace(/\s+/g, ' ').trim()
}

/** What somebody has written in an editor, with its line breaks: a "<b>" that they typed stands there. */
export function editorHtmlToText(html: string): string {
  const text = replaceTags(html, LINE_BREAK, '\n').replace(/<\/p\s*>/gi, '\n')
  return trimLines(decodeEntities(stripTags(text)).replace(/\n{3,}/g, '\n\n'))
}

/** An HTML text as plain text with line breaks. A text without any HTML comes back as it is. */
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
