import { decodeEntities } from './htmlEntities'

/** A letter, "/" or "!" must follow: "3 < 5 > 2" holds no tag. */
const TAG = /<[a-z/!][^>]*>/gi
const LINE_START = /<(br|p)(\s[^>]*|\/)?>/gi

/** Removes the tags and nothing else: references such as "&lt;" stay. */
export function stripTags(html: string): string {
  return html.replace(TAG, '')
}

/** The lines of an HTML text, without those that are blank. */
export function htmlToParagraphs(html: string | null | undefined): string[] {
  const text = decodeEntities(stripTags((html ?? '').replace(LINE_START, '\n')))
  return text
    .trim()
    .split('\n')
    .filter((line) => line.trim())
}
