/*
 * Merges reloaded pages of three rows into twelve shown ones and compares the order. Below the
 * top, rows keep their places and only deleted ones go; at the top, the server's order wins.
 */
import { expect, test } from 'vitest'
import { mergePages } from './mergePages'

const SHOWN = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11]
const SIZE = 3

/** Reloads these pages from the server's rows and merges them into `SHOWN`. The user is viewing the last of them. */
function merge(server: number[], pages: number[]): number[] {
  const replies = pages.map((page) => ({
    from: page * SIZE,
    rows: server.slice(page * SIZE, (page + 1) * SIZE),
    hasMore: server.length > (page + 1) * SIZE,
  }))
  // The last argument is true if the last reloaded page is page 0, which means the user is at the
  // top.
  return mergePages(SHOWN, replies, String, !pages.at(-1))
}

test.each([
  { change: 'a row has moved to the front', server: [7, 0, 1, 2, 3, 4, 5, 6, 8, 9, 10, 11], shown: SHOWN },
  {
    change: 'a row is deleted',
    server: SHOWN.filter((id) => id !== 7),
    shown: SHOWN.filter((id) => id !== 7),
  },
  { change: 'newer rows are published', server: [20, 21, ...SHOWN], shown: SHOWN },
])('below the top, the other rows keep their order when $change', ({ server, shown }) => {
  expect(merge(server, [0, 2])).toEqual(shown)
})

test('deleted rows at the end of the list are removed, too', () => {
  // Page 3 brings only row 9 and has no more after it, so 10 and 11 are dropped.
  expect(merge(SHOWN.slice(0, 10), [0, 3])).toEqual(SHOWN.slice(0, 10))
})

test("at the top, rows follow the server's order, and later pages stay", () => {
  expect(merge([7, 20, 0, 1, 3, 4, 5, 6, 8, 9, 10, 11], [0])).toEqual([
    7, 20, 0, 1, 2, 3, 4, 5, 6, 8, 9, 10, 11,
  ])
})
