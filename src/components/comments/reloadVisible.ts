import type { ListPage } from '@/components/list/pagedListMixin'
import { mergePages, type ReloadedPage } from '@/components/list/mergePages'

/** Catch-up limit: if more pages of new rows were missed, the list restarts from its first page. */
const MAX_MISSED_PAGES = 5

interface Reloaded<Row, Page> {
  /** Rows that were added at the start since. */
  newer: Row[]
  /** The shown rows, without deleted ones. */
  rows: Row[]
  firstPage: Page
}

/**
 * Reloads the visible part of a list whose newest rows come first: the pages with new rows, and those to which the rows
 * from `top` to `end` have moved. Resolves with null if the first page fails, or if too many rows are new. `loadPage`
 * counts from 0.
 */
export async function reloadVisible<Row, Page extends ListPage<Row>>(
  shown: Row[],
  [top, end]: [number, number],
  pageSize: number,
  idOf: (row: Row) => string,
  loadPage: (page: number) => Promise<Page | null>,
): Promise<Reloaded<Row, Page> | null> {
  const known = new Set(shown.map(idOf))
  const isKnown = (row: Row): boolean => known.has(idOf(row))
  const pages: Page[] = []
  while (!pages.some(({ rows }) => rows.some(isKnown)) && pages.at(-1)?.hasMore !== false) {
    const page = pages.length < MAX_MISSED_PAGES ? await loadPage(pages.length) : null
    if (!page) return null
    pages.push(page)
  }

  const newer = pages.flatMap(({ rows }) => rows).filter((row) => !isKnown(row))
  const pageOf = (row: number): number => Math.floor((row + newer.length) / pageSize)
  const others: number[] = []
  for (let page = Math.max(pages.length, pageOf(top)); page <= pageOf(end); page++) others.push(page)
  const replies = await Promise.all(others.map(loadPage))

  const reloaded = (page: number, reply: Page | null): ReloadedPage<Row>[] =>
    reply ? [{ ...reply, from: Math.max(0, page * pageSize - newer.length) }] : []
  const rows = mergePages(
    shown,
    [
      ...pages.flatMap((reply, page) => reloaded(page, reply)),
      ...replies.flatMap((reply, i) => reloaded(others[i], reply)),
    ],
    idOf,
    false,
  )
  return { newer, rows, firstPage: pages[0] }
}
