/*
 * Runs `loadWorks` against a fake server that always has more pages, then checks the order that
 * `sortWorks` gives.
 */
import { expect, test } from 'vitest'
import { loadWorks, sortWorks, type WorkCard } from './works'

test('pages with only excluded types are skipped, with at most three requests', async () => {
  const requestedPages: number[] = []
  const fetchPage = async (page: number) => {
    requestedPages.push(page)
    // Only page 2 has a type that is not excluded.
    const list = [{ lordid: page, typeid: page === 2 ? 31 : 2 }]
    return { code: 0, msg: '', data: { list, page, hasMore: true } } as never
  }
  expect(await loadWorks(fetchPage, 0, [2])).toMatchObject({ rows: [{ id: 2 }], nextPage: 3 })
  // Pages 3 to 5 yield nothing, so the limit ends the search, but `nextPage` has moved on to 6 and
  // a later call can continue there.
  expect(await loadWorks(fetchPage, 3, [2])).toMatchObject({ rows: [], nextPage: 6 })
  expect(requestedPages).toEqual([0, 1, 2, 3, 4, 5])
})

test('pinned works come first, then the newest', () => {
  const work = (id: number, addtime: string, isPinned = false) => ({ id, addtime, isPinned }) as WorkCard
  const works = [
    work(1, ''),
    work(2, '2024-05-01 10:00:00.5'),
    work(3, '2024-05-02 10:00:00'),
    work(4, '2023-01-01 10:00:00', true),
  ]
  expect(sortWorks(works).map(({ id }) => id)).toEqual([4, 3, 2, 1])
})
