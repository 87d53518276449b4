import { expect, test } from 'vitest'
import { mergePages } from './mergePages'

const SHOWN = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11]
const SIZE = 3

/** The pages of this number as the server has them now, asked for by a reader who sees the last of them. */
function renew(server: number[], pages: number[]): number[] {
  const replies = pages.map((page) => ({
    from: page * SIZE,
    rows: server.slice(page * SIZE, (page + 1) * SIZE),
    hasMore: server.length > (page + 1) * SIZE,
  }))
  return mergePages(SHOWN, replies, String, !pages.at(-1))
}

test.each([
  { change: 'moved to the front', server: [7, 0, 1, 2, 3, 4, 5, 6, 8, 9, 10, 11], shown: SHOWN },
  { change: 'gone', server: SHOWN.filter((id) => id !== 7), shown: SHOWN.filter((id) => id !== 7) },
  { change: 'joined by newer ones', server: [20, 21, ...SHOWN], shown: SHOWN },
])('far down, rows stay in place when one is $change', ({ server, shown }) => {
  expect(renew(server, [0, 2])).toEqual(shown)
})

test('the last rows may be gone, too', () => {
  expect(renew(SHOWN.slice(0, 10), [0, 3])).toEqual(SHOWN.slice(0, 10))
})

test("at the beginning the server's order shows, and nothing that follows gets lost", () => {
  expect(renew([7, 20, 0, 1, 3, 4, 5, 6, 8, 9, 10, 11], [0])).toEqual([
    7, 20, 0, 1, 2, 3, 4, 5, 6, 8, 9, 10, 11,
  ])
})
