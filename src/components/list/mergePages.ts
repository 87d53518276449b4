export interface ReloadedPage<Row = unknown> {
  /** Index in the list at which the page begins. */
  from: number
  rows: Row[]
  hasMore: boolean
}

/**
 * Merges reloaded pages into a list, without the rows that no longer exist on the server. If the user is at the
 * start of the list, rows take the server's order. Otherwise they stay in place and new ones are left out: a row
 * that moves to the front, such as the one just opened, would shift all others.
 */
export function mergePages<Row>(
  shown: Row[],
  pages: ReloadedPage<Row>[],
  idOf: (row: Row) => string,
  isAtStart: boolean,
): Row[] {
  const indexes = new Map(shown.map((row, index) => [idOf(row), index]))
  const reloaded = new Map(pages.flatMap(({ rows }) => rows.map((row) => [idOf(row), row] as const)))
  // The part of the list that each page covers: shown rows within it that the page lacks were deleted. A row that
  // has moved far doesn't count as an end of the page.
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
