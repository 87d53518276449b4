/** A text in its characters as the user sees them: a family of four is one. */
export function charactersOf(text: string): string[] {
  // Firefox has known them since 2024.
  if (!Intl.Segmenter) return Array.from(text)
  return Array.from(new Intl.Segmenter('zh').segment(text), ({ segment }) => segment)
}
