import type { FastifyRequest } from 'fastify'
import type { Database } from '../db/database'
import { integer } from './input'

/** No list shows more at once. Times the longest row, it stays below `MAX_LIST_BYTES`. */
export const MAX_PAGE_SIZE = 50
/** The same for rows that weigh much, or for each of which the database is asked again. */
export const MAX_HEAVY_PAGE_SIZE = 20
/** What the rows of a list may weigh: everybody waits while they are written. */
export const MAX_LIST_BYTES = 200_000
const MAX_PAGE = 100_000
/** So many rows beyond the page are counted: the longest list need not be read to its end for every page. */
const MAX_ROWS_COUNTED_AHEAD = 1000

export interface Paging {
  /** As it was asked for, so that the app can ask for the next one. */
  page: number
  size: number
  offset: number
}

/** What every paged list answers. */
export interface Page<Item> {
  list: Item[]
  total: number
  page: number
  totalPages: number
  hasMore: boolean
  pageInfo: { hasMore: boolean }
}

/** Pages counted from 0, under `name` ("p" or "page"). */
export function pagesFrom0(request: FastifyRequest, name = 'p', size = 10, maxSize = MAX_PAGE_SIZE): Paging {
  const page = integer(request, name, 0, 0, MAX_PAGE)
  return readPaging(request, page, page, size, maxSize)
}

/** Pages counted from 1, under `name`. */
export function pagesFrom1(
  request: FastifyRequest,
  size = 20,
  name = 'page',
  maxSize = MAX_PAGE_SIZE,
): Paging {
  const page = integer(request, name, 1, 1, MAX_PAGE)
  return readPaging(request, page, page - 1, size, maxSize)
}

/** Nobody looks further, and every row before the page has to be read. */
export const MAX_ROWS = 5000

function readPaging(
  request: FastifyRequest,
  page: number,
  index: number,
  defaultSize: number,
  maxSize = MAX_PAGE_SIZE,
): Paging {
  const size = integer(request, 'pageSize', defaultSize, 1, maxSize)
  const offset = Math.min(index * size, MAX_ROWS)
  return { page, size: Math.min(size, MAX_ROWS - offset), offset }
}

/** A page of rows that are selected already. */
export function pageWithTotal<Item>(
  list: Item[],
  rowCount: number,
  { page, size, offset }: Paging,
): Page<Item> {
  const total = Math.min(rowCount, MAX_ROWS)
  const hasMore = offset + size < total
  const totalPages = size ? Math.ceil(total / size) : page
  return { list, total, page, totalPages, hasMore, pageInfo: { hasMore } }
}

/** For lists whose length nobody shows: `rows` are those of the page and one more, when there is one. */
export const pageWithMore = <Item>(rows: Item[], paging: Paging): Page<Item> =>
  pageWithTotal(rows.slice(0, paging.size), paging.offset + rows.length, paging)

/** As many of the first rows as fit into a reply: for lists that don't go on. */
export function fitReplySize<Item>(items: Item[], bytes = MAX_LIST_BYTES): Item[] {
  let left = bytes
  const end = items.findIndex((item) => (left -= bytesOf(item) + 1) < 0)
  return end < 0 ? items : items.slice(0, end)
}

export const bytesOf = (item: unknown): number => Buffer.byteLength(JSON.stringify(item))

/** The same for several lists in one reply: short ones come whole, and the room that they leave is for the long. */
export function shareReplySize<Key, Item>(lists: Map<Key, Item[]>, bytes = MAX_LIST_BYTES): Map<Key, Item[]> {
  let left = bytes
  const shortestFirst = [...lists].sort(([, a], [, b]) => a.length - b.length)
  return new Map(
    shortestFirst.map(([key, items], i) => {
      const shown = fitReplySize(items, left / (lists.size - i))
      left -= bytesOf(shown)
      return [key, shown]
    }),
  )
}

/** One page of a query's rows, each turned into its wire record. The query uses named values (":me"). */
export function selectPage<Row, Item>(
  db: Database,
  sql: string,
  values: Record<string, unknown>,
  paging: Paging,
  toItem: (row: Row) => Item,
): Page<Item> {
  if (!paging.size) return pageWithMore([], paging)
  const total = db.value(`SELECT count(*) FROM (${sql} LIMIT :_counted)`, {
    ...values,
    _counted: paging.offset + paging.size + MAX_ROWS_COUNTED_AHEAD,
  })!
  const rows = db.all<Row>(`${sql} LIMIT :_size OFFSET :_offset`, {
    ...values,
    _size: paging.size,
    _offset: paging.offset,
  })
  return pageWithTotal(rows.map(toItem), total, paging)
}
