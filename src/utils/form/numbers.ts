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

/** Yuan, with fen at most. */
export const cleanYuan = (text: string): string =>
  atMost(/\d+(\.\d{0,2})?/.exec(text)?.[0] ?? '', '最多可填100万')
