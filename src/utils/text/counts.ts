const TEN_THOUSAND = 10_000

/** Shortens counts from ten thousand on: "1.5w". */
export function formatNumber(count: number): string {
  return count >= TEN_THOUSAND ? `${(count / TEN_THOUSAND).toFixed(1)}w` : String(count)
}

/** Converts a value to a number; 0 unless it is positive and finite. */
export function countOf(value: unknown): number {
  const count = Number(value)
  return count > 0 && Number.isFinite(count) ? count : 0
}
