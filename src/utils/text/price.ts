const TEN_THOUSAND = 10_000

/** Price in yuan: "199.5", "100"; "0" if it is invalid. */
export function formatPrice(value: unknown): string {
  const yuan = Number(value)
  return Number.isFinite(yuan) ? String(Number(yuan.toFixed(2))) : '0'
}

/** Number of sales: "9999", "1.2万". */
export function formatSales(value: unknown): string {
  const count = Number(value) || 0
  return count >= TEN_THOUSAND ? `${(count / TEN_THOUSAND).toFixed(1)}万` : String(Math.floor(count))
}
