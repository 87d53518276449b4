import * as dialogs from '@/platform/dialogs'

const MAX_VALUE = 1_000_000

/**
 * A number as it is typed, with two places behind the point at most. A comma parts thousands as soon as three digits
 * stand behind it. Until then it stays, and counts as a point: some keyboards have one in place of the point.
 */
export function cleanYuan(text: string, tip = '最多可填100万'): string {
  const characters = text
    .normalize('NFKC')
    .replace(/。/g, '.')
    .replace(/[^\d.,]/g, '')
  const [, whole, separator, decimals] = /^(\d*)([.,]?)(.*)/.exec(
    characters.replace(/(?<!^0),(?=\d{3})/g, ''),
  )!
  const number = separator ? (whole || 0) + separator + decimals.replace(/\D/g, '').slice(0, 2) : whole
  if (Number(withPoint(number)) <= MAX_VALUE) return number

  dialogs.toast(tip)
  return String(MAX_VALUE)
}

/** What a number counts that is still being typed. Whoever stops behind a point has typed a whole one. */
export const withPoint = (number: string): string => number.replace(',', '.').replace(/\.$/, '')

/** How many there are, as it is typed. Who types "1.5" reads that it is no count: 15 would be another one. */
export const cleanCount = cleanYuan

/** Whether so many can be sold, or can come: a whole number above 0. */
export const isCount = (text: string): boolean => Number.isInteger(Number(text)) && Number(text) > 0
