/** A page that was asked for once more. */
export interface ReloadedPage<Row = unknown> {
  /** Where its first row stood in the list. */
  from: number
  rows: Row[]
  hasMore: boolean
}

/**
 * The rows of a list after some of its pages were asked for once more, without those that are gone from the server. A
 * reader at the beginning sees them in the server's order. Further down each stays where it is, and new ones wait:
 * what moves to the front, such as the one just looked at, would push all others aside.
 */
export function mergePages<Row>(
  shown: Row[],
  pages: ReloadedPage<Row>[],
  idOf: (row: Row) => string,
  isAtStart: boolean,
): Row[] {
  const indexes = new Map(shown.map((row, index) => [idOf(row), index]))
  const reloaded = new Map(pages.flatMap(({ rows }) => rows.map((row) => [idOf(row), row] as const)))
  // Between the first and the last row of a page nothing is missing. One that has come from afar is no end of it.
  const spans = pages.map(({ from, rows, hasMore }) => {
    const nearby = rows
      .map((row) => indexes.get(idOf(row)) ?? -1)
      .filter((index) => index >= 0 && Math.abs(index - from) <= 2 * rows.length)
    return { after: from ? Math.min(...nearby) : -1, before: hasMore ? Math.max(...nearby) : Infinity }
  })
  const remaining = shown.filter(
    (row, index) =>
      reloaded.has(idOf(row)) || !spans.some(({ after, before }) => after < index && index < before),
  )
  if (!isAtStart) return remaining.map((row) => reloaded.get(idOf(row)) ?? row)
  return [...reloaded.values(), ...remaining.filter((row) => !reloaded.has(idOf(row)))]
}
