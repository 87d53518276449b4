import type { FastifyRequest } from 'fastify'
import type { Database } from '../db/database'
import { integer } from './input'

/** Maximum page size of most lists: even with the longest texts, a page stays below `MAX_LIST_BYTES`. */
export const MAX_PAGE_SIZE = 50
/** Maximum page size for large rows, and for rows that need further queries. */
export const MAX_HEAVY_PAGE_SIZE = 20
/** Maximum size of the rows in a reply: converting them to JSON blocks the server. */
export const MAX_LIST_BYTES = 200_000
const MAX_PAGE = 100_000
/** Number of rows counted beyond a page, so that a long list isn't read to its end for every page. */
const MAX_ROWS_COUNTED_AHEAD = 1000

export interface Paging {
  /** Page number as requested, so that the app can continue with the next one. */
  page: number
  size: number
  offset: number
}

/** Reply format of all paged lists. */
export interface Page<Item> {
  list: Item[]
  total: number
  page: number
  totalPages: number
  hasMore: boolean
  pageInfo: { hasMore: boolean }
}

/** The requested page of a list. Its number is sent as `name` ("p" or "page") and counted from 0. */
export function pagesFrom0(request: FastifyRequest, name = 'p', size = 10, maxSize = MAX_PAGE_SIZE): Paging {
  const page = integer(request, name, 0, 0, MAX_PAGE)
  return readPaging(request, page, page, size, maxSize)
}

/** The requested page of a list. Its number is sent as `name` and counted from 1. */
export function pagesFrom1(
  request: FastifyRequest,
  size = 20,
  name = 'page',
  maxSize = MAX_PAGE_SIZE,
): Paging {
  const page = integer(request, name, 1, 1, MAX_PAGE)
  return readPaging(request, page, page - 1, size, maxSize)
}

/** Maximum number of rows that can be paged through, since the database reads all rows before a page. */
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

/** Reply with one page of a list: `list` contains its rows, `rowCount` is the length of the whole list. */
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

/** A page of a list whose rows aren't counted: `rows` has one more than the page if another page follows. */
export const pageWithMore = <Item>(rows: Item[], paging: Paging): Page<Item> =>
  pageWithTotal(rows.slice(0, paging.size), paging.offset + rows.length, paging)

/** The first items that fit into a reply, for lists without paging. */
export function fitReplySize<Item>(items: Item[], bytes = MAX_LIST_BYTES): Item[] {
  let remaining = bytes
  const end = items.findIndex((item) => (remaining -= bytesOf(item) + 1) < 0)
  return end < 0 ? items : items.slice(0, end)
}

export const bytesOf = (item: unknown): number => Buffer.byteLength(JSON.stringify(item))

/** Shares the size of a reply between several lists: short ones are complete, long ones get the remaining space. */
export function shareReplySize<Key, Item>(lists: Map<Key, Item[]>, bytes = MAX_LIST_BYTES): Map<Key, Item[]> {
  let remaining = bytes
  const shortestFirst = [...lists].sort(([, a], [, b]) => a.length - b.length)
  return new Map(
    shortestFirst.map(([key, items], i) => {
      const shown = fitReplySize(items, remaining / (lists.size - i))
      remaining -= bytesOf(shown)
      return [key, shown]
    }),
  )
}

/** Selects one page of a query and converts its rows. The query uses named parameters (":me"). */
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
