/**
 * The digits of what was typed, at most `most` of them. A phone number that was pasted or filled in by the
 * system may come with blanks, dashes and the country's "+86".
 */
export function digitsOf(text: string, most: number): string {
  const digits = text.replace(/\D/g, '')
  return (digits.length > most ? digits.replace(/^(00)?86/, '') : digits).slice(0, most)
}
