import * as dialogs from '@/platform/dialogs'

const MOST = 1_000_000

function atMost(amount: string, tip: string): string {
  if (Number(amount) <= MOST) return amount
  dialogs.toast(tip)
  return String(MOST)
}

/** How many there are, as it is typed. */
export const cleanCount = (text: string, tip = '最多可填100万'): string =>
  atMost(text.replace(/\D/g, ''), tip)

/** Yuan, with fen at most. A pasted "¥1,280.00" is one as well. */
export function cleanYuan(text: string): string {
  const [whole, ...rest] = text.replace(/[^\d.]/g, '').split('.')
  return atMost(whole + (rest.length ? `.${rest.join('').slice(0, 2)}` : ''), '最多可填100万')
}
