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
  const places = new Map(shown.map((row, place) => [idOf(row), place]))
  const renewed = new Map(pages.flatMap(({ rows }) => rows.map((row) => [idOf(row), row] as const)))
  // Between the first and the last row of a page nothing is missing. One that has come from afar is no end of it.
  const spans = pages.map(({ from, rows, hasMore }) => {
    const near = rows
      .map((row) => places.get(idOf(row)) ?? -1)
      .filter((place) => place >= 0 && Math.abs(place - from) <= 2 * rows.length)
    return { after: from ? Math.min(...near) : -1, before: hasMore ? Math.max(...near) : Infinity }
  })
  const left = shown.filter(
    (row, place) =>
      renewed.has(idOf(row)) || !spans.some(({ after, before }) => after < place && place < before),
  )
  if (!isAtStart) return left.map((row) => renewed.get(idOf(row)) ?? row)
  return [...renewed.values(), ...left.filter((row) => !renewed.has(idOf(row)))]
}
