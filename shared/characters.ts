let segmenter: Intl.Segmenter | undefined

/** Making a segmenter takes longer than its work, and a form may have thousands of texts. */
const segmentsOf = (text: string): Intl.Segments => (segmenter ??= new Intl.Segmenter('zh')).segment(text)

/** A text in its characters as the user sees them: a family of four is one. */
export const graphemesOf = (text: string): string[] => Array.from(segmentsOf(text), ({ segment }) => segment)

/** How much of a limit a text takes. An emoji counts as one; one that is put together, such as a flag, as its parts. */
export const textLength = (text: string): number => (/^[ -~]*$/.test(text) ? text.length : [...text].length)

/** As much of a text as a limit takes. No character is taken apart. */
export function truncate(text: string, max: number): string {
  if (text.length <= max) return text

  const end = [...text.slice(0, 2 * max)].slice(0, max).join('').length
  return text.slice(0, segmentsOf(text).containing(end)?.index)
}
