import type { Rule } from '#rules/faults'

interface Priced {
  price: string
  quantity: string
}

/** A row that is begun has to be complete: without a price it would be sold for nothing. */
export function specFault<Row extends Priced>(rows: Row[], text: string): Rule {
  const isBegun = (row: Row): boolean => Object.values(row).some((text) => text.trim())
  const isWhole = (row: Row): boolean => Object.values(row).every((text) => text.trim())
  const begun = rows.findIndex((row) => isBegun(row) && !isWhole(row))
  const missing = begun >= 0 || !rows.some(isWhole)
  return [`spec${Math.max(begun, 0)}`, missing, text]
}

/** As the server takes them. */
export const specsText = (rows: Priced[]): string =>
  JSON.stringify(
    rows.map((row) => ({ ...row, price: Number(row.price) || 0, quantity: Number(row.quantity) || 0 })),
  )

/** As the form shows them; `empty` where there are none. */
export const specRowsOf = <Row extends Priced>(specs: unknown, empty: Row): Row[] => {
  const rows = Array.isArray(specs) ? specs : []
  if (!rows.length) return [empty]
  return rows.map((row) =>
    Object.fromEntries(Object.keys(empty).map((name) => [name, String(row[name] ?? '')])),
  ) as unknown as Row[]
}

/** "商品规格2" where there are several. */
export const numbered = (title: string, index: number, count: number): string =>
  count > 1 ? `${title}${index + 1}` : title
