const TEN_THOUSAND = 10_000

/** Shortens counts from ten thousand on: "1.5w". */
export function formatNumber(count: number): string {
  return count >= TEN_THOUSAND ? `${(count / TEN_THOUSAND).toFixed(1)}w` : String(count)
}

/** Reads a count from a reply; invalid values are 0. */
export function countOf(value: unknown): number {
  const count = Number(value)
  return count > 0 && Number.isFinite(count) ? count : 0
}
