const TEN_THOUSAND = 10_000

/** A count as a row shows it: from ten thousand on "1.5w". */
export function formatNumber(count: number): string {
  return count >= TEN_THOUSAND ? `${(count / TEN_THOUSAND).toFixed(1)}w` : String(count)
}

/** A count as the server sends it; whatever is none counts as 0. */
export function countOf(value: unknown): number {
  const count = Number(value)
  return count > 0 && Number.isFinite(count) ? count : 0
}
