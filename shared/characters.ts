let segmenter: Intl.Segmenter | undefined

/** Reuses one segmenter, since creating one takes longer than segmenting a text. */
const segmentsOf = (text: string): Intl.Segments => (segmenter ??= new Intl.Segmenter('zh')).segment(text)

/** Splits a text into grapheme clusters, the characters that users see: a family emoji is one. */
export const graphemesOf = (text: string): string[] => Array.from(segmentsOf(text), ({ segment }) => segment)

/** Length of a text as limits count it, in code points. A composed emoji, such as a flag, counts as its parts. */
export const textLength = (text: string): number => (/^[ -~]*$/.test(text) ? text.length : [...text].length)

/** Cuts a text to `max` code points, but never within a grapheme cluster. */
export function truncate(text: string, max: number): string {
  if (text.length <= max) return text

  const end = [...text.slice(0, 2 * max)].slice(0, max).join('').length
  return text.slice(0, segmentsOf(text).containing(end)?.index)
}
