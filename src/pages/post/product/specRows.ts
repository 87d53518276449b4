import * as dialogs from '@/platform/dialogs'
import type { Rule } from '#shared/fieldErrors'
import { isCount } from '@/utils/form/numbers'
import { MAX_PRODUCT_ROWS, TOO_MANY_ROWS } from '#shared/productForm'

export interface Priced {
  price: string
  quantity: string
}

/** Adds a row, up to `MAX_PRODUCT_ROWS`. */
export function addRow<Row>(rows: Row[], row: Row): void {
  if (rows.length < MAX_PRODUCT_ROWS) rows.push(row)
  else dialogs.toast(TOO_MANY_ROWS)
}

/**
 * Validation of SKU rows: at least one is complete, and none half filled in. A row without a price would be
 * sold for 0 yuan.
 */
export function specError<Row extends Priced>(rows: Row[], text: string): Rule {
  const isStarted = (row: Row): boolean => Object.values(row).some((text) => text.trim())
  const missingIn = (row: Row): string | undefined =>
    Object.entries(row).find(([, text]) => !text.trim())?.[0]
  const incomplete = rows.findIndex((row) => isStarted(row) && missingIn(row))
  const isInvalid = incomplete >= 0 || rows.every(missingIn)
  const index = Math.max(incomplete, 0)
  return [specField(missingIn(rows[index]!), index), isInvalid, text]
}

/** Whether the quantity is valid. A package that has been on sale may be sold out. */
export const canOffer = <Row extends Priced>(row: Row, offeredBefore: Row[]): boolean =>
  isCount(row.quantity) ||
  (isZero(row.quantity) && offeredBefore.some((offered) => packageKey(offered) === packageKey(row)))

const isZero = (quantity: string): boolean => Boolean(quantity.trim()) && Number(quantity) === 0

const packageKey = (row: Priced): string =>
  JSON.stringify(Object.entries({ ...row, price: '', quantity: '' }).map(([, text]) => text.trim()))

/** Name of a field in a row, for a `FieldError`. */
export const specField = (name = '', index: number): string => `${name}${index}`

/** Converts rows to the server's format. */
export const specsText = (rows: Priced[]): string =>
  JSON.stringify(
    rows.map((row) => ({ ...row, price: Number(row.price) || 0, quantity: Number(row.quantity) || 0 })),
  )

/** Converts stored specs to rows; `empty` if there are none. */
export const specRowsOf = <Row extends Priced>(specs: unknown, empty: Row): Row[] => {
  const rows = Array.isArray(specs) ? specs : []
  if (!rows.length) return [empty]
  return rows.map((row) =>
    Object.fromEntries(Object.keys(empty).map((name) => [name, String(row[name] ?? '')])),
  ) as unknown as Row[]
}

/** Numbers the title if there are several, such as "商品规格2". */
export const numbered = (title: string, index: number, count: number): string =>
  count > 1 ? `${title}${index + 1}` : title
