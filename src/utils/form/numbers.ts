import * as dialogs from '@/platform/dialogs'

const MOST = 1_000_000

/**
 * A number as it is typed, with two places behind the point at most. Some keyboards have a comma in place of the point;
 * in a pasted "¥1,280.00" it parts thousands.
 */
export function cleanYuan(text: string, tip = '最多可填100万'): string {
  const signs = text.normalize('NFKC').replace(/,(?=\d{3}(?!\d))/g, '')
  const [whole, ...rest] = signs
    .replace(/[,。]/g, '.')
    .replace(/[^\d.]/g, '')
    .split('.')
  const number = rest.length ? `${whole || 0}.${rest.join('').slice(0, 2)}` : whole
  if (Number(number) <= MOST) return number

  dialogs.toast(tip)
  return String(MOST)
}

/** How many there are, as it is typed. Who types "1.5" reads that it is no count: 15 would be another one. */
export const cleanCount = cleanYuan

/** Whether so many can be sold, or can come: a whole number above 0. */
export const isCount = (text: string): boolean => Number.isInteger(Number(text)) && Number(text) > 0
