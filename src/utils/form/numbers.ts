import * as dialogs from '@/platform/dialogs'

const MAX_VALUE = 1_000_000

/**
 * Cleans a price while it is typed: at most two decimals, and at most `MAX_VALUE`. A comma before three digits
 * separates thousands and is removed. Any other stays as the decimal separator: some keyboards have no point.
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
  if (Number(toDecimalPoint(number)) <= MAX_VALUE) return number

  dialogs.toast(tip)
  return String(MAX_VALUE)
}

/** Converts a typed number for `Number()`: a decimal comma becomes a point, and a final one is removed. */
export const toDecimalPoint = (number: string): string => number.replace(',', '.').replace(/\.$/, '')

/**
 * Cleans a count while it is typed. Decimals stay, so that "1.5" is reported as invalid instead of becoming
 * 15.
 */
export const cleanCount = cleanYuan

/** Whether the text is a whole number above 0. */
export const isCount = (text: string): boolean => Number.isInteger(Number(text)) && Number(text) > 0
