/** A count as the server sends it; whatever is none counts as 0. */
export function countOf(value: unknown): number {
  const count = Number(value)
  return count > 0 && Number.isFinite(count) ? count : 0
}
