/*
 * Mounts a minimal component with the paged list mixin and checks how its rows, flags and requests
 * react to replies whose content and timing the test decides. `open` fills the queue `replies`,
 * from which the component's `loadListPage` takes the next entry at each request, after it has
 * noted the page number. An entry that is a promise holds its request open, so that a test can
 * scroll, remove rows or start another load meanwhile. The queue and the notes are module
 * variables, so a test must call `open` before it loads anything.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { deferredReply } from '@/testing/fakeServer'
import { type ListPage, pagedListMixin } from './pagedListMixin'
import { ApiError } from '@/utils/request'
import { hasInlineErrors } from '@/utils/request/inlineErrors'

/**
 * Null stands for a reply without content, and an Error is thrown by `loadListPage` rather than
 * returned.
 */
type Reply = ListPage | null | Error

let replies: (Reply | Promise<Reply>)[]
let requestedPages: number[]
let isToasted: boolean

beforeEach(() => {
  requestedPages = []
  vi.spyOn(dialogs, 'toast').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

const Posts = defineComponent({
  mixins: [pagedListMixin],
  data: () => ({ postList: [] as { id: number }[] }),
  methods: {
    async loadListPage(page: number): Promise<ListPage | null> {
      requestedPages.push(page)
      // Read before the first await, so it tells how errors were to be shown when the request was
      // sent.
      isToasted = !hasInlineErrors()
      const reply = await replies.shift()!
      if (reply instanceof Error) throw reply
      return reply
    },
  },
  template: '<div class="scroll-area"><ul class="pull-to-refresh" /></div>',
})

function open(...given: typeof replies) {
  replies = given
  const { vm } = mount(Posts, {
    attachTo: document.body,
    global: { mocks: { $page: { el: document.body } } },
  })
  // `ids` reads the field anew at each call, because `storeListRows` replaces the array and a kept
  // reference would go stale.
  return { list: vm, ids: () => vm.postList.map((post) => post.id) }
}

const rows = (...ids: number[]): ListPage => ({ rows: ids.map((id) => ({ id })), hasMore: true })
const refusal = new ApiError('内容已下架', { code: 410, msg: '内容已下架', data: null })

// Row 2 is in both of the first two pages but shows once. `nextPage: 7` takes the place of page 2,
// and the fourth load sends nothing because page 7 came with `hasMore: false`.
test('pages are appended without duplicate rows', async () => {
  const { list, ids } = open(rows(1, 2), { ...rows(2, 3), nextPage: 7 }, { ...rows(4), hasMore: false })
  for (let load = 0; load < 4; load++) await list.loadData()
  expect(requestedPages).toEqual([0, 1, 7])
  expect(ids()).toEqual([1, 2, 3, 4])
})

test('scrolling on or pulling during a load sends no second request', async () => {
  const first = deferredReply<Reply>()
  const { list } = open(first.reply)
  const load = list.loadData()
  // Both calls must settle while the first reply is still held back. If either waited for the
  // running load, the test would hang here.
  await Promise.all([list.loadData(), list.onPullRefresh()])
  first.give(rows(1))
  await load
  expect(requestedPages).toEqual([0])
})

test('removing a row restarts a pull-to-refresh, whose reply is dropped once the user has scrolled down', async () => {
  // The second reply is never given, so the third request can only come from the removal.
  const { list, ids } = open(rows(1, 2), deferredReply<Reply>().reply, rows(3))
  await list.loadData()
  void list.onPullRefresh()
  list.$el.scrollTop = 500
  // Ids are passed as strings, as `listRowId` returns them, although the rows hold numbers. Row 2
  // goes, and the restarted request's row 3 isn't shown because `scrollTop` is 500 by then.
  list.removeListRows('2')
  await vi.waitFor(() => expect(list.loading).toBe(false))
  expect([requestedPages, ids()]).toEqual([[0, 0, 0], [1]])
})

test.each([
  { user: 'has scrolled down', px: 500, shown: [1] },
  { user: 'is still at the top', px: 0, shown: [2] },
])('a user who $user when the reply to a pull-to-refresh arrives sees $shown', async ({ px, shown }) => {
  const refresh = deferredReply<Reply>()
  const { list, ids } = open(rows(1), refresh.reply, rows(3))
  await list.loadData()
  const pull = list.onPullRefresh()
  list.$el.scrollTop = px
  refresh.give(rows(2))
  // Takes at least 320 ms, since `refreshList` waits for `MIN_INDICATOR_MS` as well as for the
  // reply.
  await pull
  expect(ids()).toEqual(shown)
  // Whether the reply was used or dropped, the list must still be able to go on: row 3 is appended
  // in both cases.
  await list.loadData()
  expect(ids()).toEqual([...shown, 3])
})

test('a refresh keeps the old rows until its reply arrives', async () => {
  const refresh = deferredReply<Reply>()
  const { list, ids } = open(rows(1, 2), rows(3), refresh.reply, rows(6))
  await list.loadData()
  await list.loadData()

  const load = list.loadData(true)
  expect(ids()).toEqual([1, 2, 3])
  refresh.give(rows(2, 5))
  await load
  expect(ids()).toEqual([2, 5])
  await list.loadData()
  // The refresh also resets the position: after pages 0 and 1, the load that follows it asks for
  // page 1 again, not page 2.
  expect(requestedPages).toEqual([0, 1, 0, 1])
})

// The last request is for page 1, which shows that the failed refresh didn't move the position.
// `listFailed` stays false, so the list shows no error below its rows.
test('a failed refresh shows a toast, and keeps the rows and the next page', async () => {
  const { list, ids } = open(rows(1), new Error('timeout'), rows(2))
  await list.loadData()
  await list.loadData(true)
  expect(list.listFailed).toBe(false)
  expect(dialogs.toast).toHaveBeenCalledWith('加载失败')
  await list.loadData()
  expect(ids()).toEqual([1, 2])
  expect(requestedPages).toEqual([0, 0, 1])
})

test('scrolling on after a refresh without content repeats the refresh', async () => {
  const { list, ids } = open(rows(1), null, rows(2, 1))
  await list.loadData()
  await list.loadData(true)
  expect(ids()).toEqual([1])
  await list.continueList()
  // The order proves that the rows were replaced: appending the reply 2, 1 to row 1 without
  // duplicates would give 1, 2.
  expect(ids()).toEqual([2, 1])
})

test('race condition: a reply that comes after a newer request is dropped', async () => {
  const late = deferredReply<Reply>()
  const { list, ids } = open(late.reply, rows(9))
  const old = list.loadData()
  // Unlike a plain load, a refresh doesn't wait its turn: it is sent while page 0 is still pending
  // and makes that request outdated.
  await list.loadData(true)
  late.give(rows(1))
  await old
  expect(ids()).toEqual([9])
  expect(list.loading).toBe(false)
})

test.each<{ rule: string; failure: Reply }>([
  { rule: 'a network error', failure: new Error('timeout') },
  { rule: 'an error from the server', failure: refusal },
  { rule: 'a reply without content', failure: null },
])('after $rule the same page can be retried, and the inline error needs no toast', async ({ failure }) => {
  const { list, ids } = open(failure, rows(1), failure, rows(2))
  // The first round fails on an empty list, the second with row 1 already shown. Each page is thus
  // requested twice, which gives 0, 0, 1, 1.
  for (const shown of [[1], [1, 2]]) {
    await list.loadData()
    expect(list.listFailed).toBe(true)
    await list.retryList()
    expect(list.listFailed).toBe(false)
    expect(ids()).toEqual(shown)
  }
  expect(requestedPages).toEqual([0, 0, 1, 1])
  expect(dialogs.toast).not.toHaveBeenCalled()
})

// Without row 1, the server's rows move up by one, so row 3 now belongs to page 0 and asking for
// page 1 would skip it. The pending reply still contains the removed row 1, which would reappear
// if it were used.
test('after a row is removed its page is loaded again, and an earlier reply is dropped', async () => {
  const before = deferredReply<Reply>()
  const { list, ids } = open(rows(1, 2), before.reply, { ...rows(2, 3), hasMore: false })
  await list.loadData()
  const late = list.loadData()
  list.removeListRows('1')
  before.give(rows(1, 4))
  await late
  await vi.waitFor(() => expect(ids()).toEqual([2, 3]))
  expect(requestedPages).toEqual([0, 1, 0])
})

test('removing a row restarts a running refresh', async () => {
  const before = deferredReply<Reply>()
  // The list has already ended here, so the third request is due to the interrupted refresh and
  // not to a missing next page.
  const { list, ids } = open({ ...rows(1, 2), hasMore: false }, before.reply, rows(3, 2))
  await list.loadData()
  const late = list.loadData(true)
  list.removeListRows('1')
  before.give(rows(3, 1))
  await late
  await vi.waitFor(() => expect(ids()).toEqual([3, 2]))
})

test("stale-while-revalidate: cached rows show, without an end, until the server's page replaces them", async () => {
  const answer = deferredReply<Reply>()
  const { list, ids } = open({ ...rows(1, 2), freshPage: answer.reply as Promise<ListPage> })
  const load = list.loadData()
  await vi.waitFor(() => expect(ids()).toEqual([1, 2]))
  expect(list.listStates).toMatchObject({ loading: true, hasMore: true })
  answer.give({ ...rows(3), hasMore: false })
  // `loadData` settles only after `freshPage` has, although the cached rows are on the screen well
  // before.
  await load
  expect(ids()).toEqual([3])
  expect(list.listStates).toMatchObject({ loading: false, hasMore: false })
})

test('stale-while-revalidate: cached rows stay if the request fails, with a way to retry', async () => {
  const lost = Promise.reject(new Error('timeout'))
  const { list, ids } = open({ ...rows(1, 2), freshPage: lost }, { ...rows(2, 3), hasMore: false })
  await list.loadData()
  expect([ids(), list.listStates.failed]).toEqual([[1, 2], true])
  await list.retryList()
  // `isToasted` is false because the retry was sent with inline errors on: the list shows its
  // failure itself.
  expect([ids(), requestedPages, isToasted]).toEqual([[2, 3], [0, 0], false])
})

test('an empty list is revalidated without showing a loading or error state', async () => {
  const revalidation = deferredReply<Reply>()
  const { list, ids } = open({ ...rows(), hasMore: false }, revalidation.reply, new Error('timeout'))
  await list.loadData()
  const finished = list.revalidateList()
  expect(list.listStates).toMatchObject({ loading: false, hasMore: false })
  revalidation.give({ ...rows(1), hasMore: false })
  await finished
  expect(ids()).toEqual([1])
  // The third reply is an error. A failed revalidation leaves row 1 and doesn't set `listFailed`,
  // as the user didn't ask for it.
  await list.revalidateList()
  expect([ids(), list.listFailed]).toEqual([[1], false])
})
