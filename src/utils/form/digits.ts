const PHONE_DIGITS = 11

/** Keeps only the digits, without the "+86" that pasted or autofilled phone numbers may have. */
export function digitsOf(text: string): string {
  const digits = text.replace(/\D/g, '')
  return digits.length > PHONE_DIGITS ? digits.replace(/^(00)?86/, '') : digits
}
