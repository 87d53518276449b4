const PHONE_DIGITS = 11

/** The digits of what was typed. A phone number that was pasted or filled in may come with "+86" before it. */
export function digitsOf(text: string): string {
  const digits = text.replace(/\D/g, '')
  return digits.length > PHONE_DIGITS ? digits.replace(/^(00)?86/, '') : digits
}
