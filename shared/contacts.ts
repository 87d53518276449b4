// Validation of phone numbers, email addresses, usernames and passwords.

/** For the mobile number of an account, which must be able to receive login codes. */
export const isPhone = (text: string): boolean => /^1[3-9]\d{9}$/.test(text)

/** For mobile numbers in bookings, orders and sign-ups. Less strict than `isPhone`, since they receive no codes. */
export const isValidMobile = (text: string): boolean => /^1\d{10}$/.test(text.trim())

export const isEmail = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text)

/** In characters. */
export const MAX_EMAIL_LENGTH = 60

/** For the unique name by which others find a user. */
export const isUsername = (text: string): boolean => /^[A-Za-z0-9_]{4,20}$/.test(text)

const MIN_PASSWORD_LENGTH = 8
const CHARACTER_KINDS = [/[a-z]/i, /\d/, /["!@#$%^&*()_+\-=[\]{};':\\|,.<>/?]/]

/** The error text for a new password; undefined for a valid one. */
export function passwordError(password: string): string | undefined {
  if (password.length < MIN_PASSWORD_LENGTH) return `密码长度不能少于${MIN_PASSWORD_LENGTH}位`
  const kinds = CHARACTER_KINDS.filter((kind) => kind.test(password))
  return kinds.length < 2 ? '密码需包含字母、数字、符号中的至少两种' : undefined
}
