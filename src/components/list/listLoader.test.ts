/*
 * Runs `ListLoader` against a plain object instead of a component. Each request takes the next
 * prepared reply, and a deferred one keeps its load running until the test gives it, so that
 * changes, revalidations and timers can fall in between. `requestedPages` records what was asked
 * for, and `shown` what the list holds.
 */
import { expect, test, vi } from 'vitest'
import { deferredReply } from '@/testing/fakeServer'
import { SLOW_LOAD_MS } from '@/utils/offline/offlineCache'
import { ListLoader, type ListPage, type LoadedList } from './listLoader'

type Row = { id: number; liked?: boolean }

/** A list without a page, whose replies are given in their order. */
function startList(...replies: (ListPage<Row> | Promise<ListPage<Row>>)[]) {
  let rows: Row[] = []
  const requestedPages: number[] = []
  const list: LoadedList = {
    ...{ page: 0, hasMore: true, loading: false, listFailed: false },
    async loadListPage(page) {
      requestedPages.push(page)
      return replies.shift()!
    },
    listRowId: (row) => String((row as Row).id),
    listFailureTexts: () => ({ log: '', toast: '' }),
    shownListRows: () => rows,
    storeListRows: (next) => void (rows = next as Row[]),
    mayReplaceListRows: () => true,
    visibleListRange: () => undefined,
    reloadVisible: async () => {},
    captureListAnchor: () => undefined,
  }
  return { list, loader: new ListLoader(list), shown: () => rows, requestedPages }
}

/**
 * `hasMore` stays true, so `load` never refuses to request a further page.
 */
const page = (...ids: number[]): ListPage<Row> => ({ rows: ids.map((id) => ({ id })), hasMore: true })

test('a change that was accepted during a refresh also applies to its older reply', async () => {
  const late = deferredReply<ListPage<Row>>()
  const { loader, shown } = startList(page(1, 2), late.reply)
  await loader.load()
  const refresh = loader.load(true)
  // The change marks the row on screen and is recorded. The late reply brings row 2 without
  // `liked`, and `setRows` runs the change again before storing it.
  loader.change((rows: Row[]) => rows.forEach((row) => row.id === 2 && (row.liked = true)))
  late.give(page(3, 2))
  await refresh
  expect(shown()).toEqual([{ id: 3 }, { id: 2, liked: true }])
})

test('a revalidation waits for the running load, and then reloads all pages', async () => {
  const late = deferredReply<ListPage<Row>>()
  const { loader, shown, requestedPages } = startList(page(1), late.reply, page(5), page(2))
  await loader.load()
  const next = loader.load()
  // Page 1 is still loading, so this only notes that a revalidation is due and returns without a
  // request.
  await loader.revalidate()
  expect(requestedPages).toEqual([0, 1])
  late.give(page(2))
  await next
  // `load` starts the due revalidation without awaiting it, hence the polling. It requests pages 0
  // and 1 and stops there, because the next page to load is 2.
  await vi.waitFor(() => expect(shown()).toEqual([{ id: 5 }, { id: 2 }]))
  expect(requestedPages).toEqual([0, 1, 0, 1])
})

test('in a rush of changes, each reply is shown, and only one more request follows', async () => {
  const [first, second] = [deferredReply<ListPage<Row>>(), deferredReply<ListPage<Row>>()]
  const { loader, shown, requestedPages } = startList({ rows: [], hasMore: false }, first.reply, second.reply)
  await loader.load()
  const changes = [loader.revalidate(), loader.revalidate(), loader.revalidate()]
  first.give(page(1))
  await changes[0]
  expect(shown()).toEqual([{ id: 1 }])

  second.give(page(2, 1))
  await Promise.all(changes)
  expect(shown()).toEqual([{ id: 2 }, { id: 1 }])
  // One request comes from the first load and two from the three revalidations: the running one,
  // and one more for all that came meanwhile.
  expect(requestedPages).toHaveLength(3)
})

test('a first load without a reply shows the cached rows for now, which its reply replaces', async () => {
  vi.useFakeTimers()
  const late = deferredReply<ListPage<Row>>()
  const { list, loader, shown } = startList(late.reply)
  list.showOfflineCache = () => {
    list.storeListRows([{ id: 7 }])
    return true
  }
  const load = loader.load()
  await vi.advanceTimersByTimeAsync(SLOW_LOAD_MS)
  // `loading` is still true, because the cache only bridges the wait. Showing it turns the load
  // into a replacing one; otherwise the reply would be appended, giving 7, 1, 2.
  expect([shown(), list.loading]).toEqual([[{ id: 7 }], true])

  late.give(page(1, 2))
  await load
  expect(shown()).toEqual([{ id: 1 }, { id: 2 }])
})
