import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { held } from '@/testing/fakeServer'
import { type ListPage, pagedListMixin } from './pagedListMixin'
import { ApiError } from '@/utils/request'
import { hasInlineErrors } from '@/utils/request/inlineErrors'

type Reply = ListPage | null | Error

let replies: (Reply | Promise<Reply>)[]
let asked: number[]
let isToasted: boolean

beforeEach(() => {
  asked = []
  vi.clearAllMocks()
  vi.spyOn(dialogs, 'toast').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

const Posts = defineComponent({
  mixins: [pagedListMixin],
  data: () => ({ postList: [] as { id: number }[] }),
  methods: {
    async loadListPage(page: number): Promise<ListPage | null> {
      asked.push(page)
      isToasted = !hasInlineErrors()
      const reply = await replies.shift()!
      if (reply instanceof Error) throw reply
      return reply
    },
  },
  template: '<div class="scroll-area"><ul class="pull-area" /></div>',
})

function open(...given: typeof replies) {
  replies = given
  const { vm } = mount(Posts, {
    attachTo: document.body,
    global: { mocks: { $page: { el: document.body } } },
  })
  return { list: vm, ids: () => vm.postList.map((post) => post.id) }
}

const rows = (...ids: number[]): ListPage => ({ rows: ids.map((id) => ({ id })), hasMore: true })
const refusal = new ApiError('内容已下架', { code: 410, msg: '内容已下架', data: null })

test('pages follow each other, and a row that comes again is left out', async () => {
  const { list, ids } = open(rows(1, 2), { ...rows(2, 3), nextPage: 7 }, { ...rows(4), hasMore: false })
  for (let load = 0; load < 4; load++) await list.loadData()
  expect(asked).toEqual([0, 1, 7])
  expect(ids()).toEqual([1, 2, 3, 4])
})

test('triggers during a load ask for nothing more', async () => {
  const first = held<Reply>()
  const { list } = open(first.reply)
  const load = list.loadData()
  await Promise.all([list.loadData(), list.onPullRefresh()])
  first.give(rows(1))
  await load
  expect(asked).toEqual([0])
})

test('who opens a deleted post while a pull loads stays among those that he knows', async () => {
  const { list, ids } = open(rows(1, 2), held<Reply>().reply, rows(3))
  await list.loadData()
  void list.onPullRefresh()
  list.$el.scrollTop = 500
  list.removeListRows('2')
  await vi.waitFor(() => expect(list.loading).toBe(false))
  expect([asked, ids()]).toEqual([[0, 0, 0], [1]])
})

test.each([
  { reader: 'has scrolled on', px: 500, left: [1] },
  { reader: 'still waits at the top', px: 0, left: [2] },
])('a reader who $reader by the time that a pull is answered sees $left', async ({ px, left }) => {
  const refresh = held<Reply>()
  const { list, ids } = open(rows(1), refresh.reply, rows(3))
  await list.loadData()
  const pull = list.onPullRefresh()
  list.$el.scrollTop = px
  refresh.give(rows(2))
  await pull
  expect(ids()).toEqual(left)
  await list.loadData()
  expect(ids()).toEqual([...left, 3])
})

test('a refresh takes the place of the list with its reply, and not before', async () => {
  const refresh = held<Reply>()
  const { list, ids } = open(rows(1, 2), rows(3), refresh.reply, rows(6))
  await list.loadData()
  await list.loadData()

  const load = list.loadData(true)
  expect(ids()).toEqual([1, 2, 3])
  refresh.give(rows(2, 5))
  await load
  expect(ids()).toEqual([2, 5])
  await list.loadData()
  expect(asked).toEqual([0, 1, 0, 1])
})

test('a refresh that fails says so, and leaves the list and its next page alone', async () => {
  const { list, ids } = open(rows(1), new Error('timeout'), rows(2))
  await list.loadData()
  await list.loadData(true)
  expect(list.listFailed).toBe(false)
  expect(dialogs.toast).toHaveBeenCalledWith('加载失败')
  await list.loadData()
  expect(ids()).toEqual([1, 2])
  expect(asked).toEqual([0, 0, 1])
})

test('a reader who goes on after a refresh without content gets that refresh', async () => {
  const { list, ids } = open(rows(1), null, rows(2, 1))
  await list.loadData()
  await list.loadData(true)
  expect(ids()).toEqual([1])
  await list.continueList()
  expect(ids()).toEqual([2, 1])
})

test('a reply that comes after a newer request is dropped', async () => {
  const late = held<Reply>()
  const { list, ids } = open(late.reply, rows(9))
  const old = list.loadData()
  await list.loadData(true)
  late.give(rows(1))
  await old
  expect(ids()).toEqual([9])
  expect(list.loading).toBe(false)
})

test.each<{ rule: string; failure: Reply }>([
  { rule: 'a failure without a word', failure: new Error('timeout') },
  { rule: 'a refusal', failure: refusal },
  { rule: 'a reply without content', failure: null },
])('after $rule the same page can be asked for again, and no toast says so too', async ({ failure }) => {
  const { list, ids } = open(failure, rows(1), failure, rows(2))
  for (const shown of [[1], [1, 2]]) {
    await list.loadData()
    expect(list.listFailed).toBe(true)
    await list.retryList()
    expect(list.listFailed).toBe(false)
    expect(ids()).toEqual(shown)
  }
  expect(asked).toEqual([0, 0, 1, 1])
  expect(dialogs.toast).not.toHaveBeenCalled()
})

test('behind a removed row the last page is asked for again, and an answer from before brings nothing back', async () => {
  const before = held<Reply>()
  const { list, ids } = open(rows(1, 2), before.reply, { ...rows(2, 3), hasMore: false })
  await list.loadData()
  const late = list.loadData()
  list.removeListRows('1')
  before.give(rows(1, 4))
  await late
  await vi.waitFor(() => expect(ids()).toEqual([2, 3]))
  expect(asked).toEqual([0, 1, 0])
})

test('a refresh that was under way when a row was removed begins again', async () => {
  const before = held<Reply>()
  const { list, ids } = open({ ...rows(1, 2), hasMore: false }, before.reply, rows(3, 2))
  await list.loadData()
  const late = list.loadData(true)
  list.removeListRows('1')
  before.give(rows(3, 1))
  await late
  await vi.waitFor(() => expect(ids()).toEqual([3, 2]))
})

test("what the phone knew shows until the server's answer takes its place, and has no end meanwhile", async () => {
  const answer = held<Reply>()
  const { list, ids } = open({ ...rows(1, 2), freshPage: answer.reply as Promise<ListPage> })
  const load = list.loadData()
  await vi.waitFor(() => expect(ids()).toEqual([1, 2]))
  expect(list.listStates).toMatchObject({ loading: true, hasMore: true })
  answer.give({ ...rows(3), hasMore: false })
  await load
  expect(ids()).toEqual([3])
  expect(list.listStates).toMatchObject({ loading: false, hasMore: false })
})

test('what the phone knew stays when that answer is lost, with a way to begin anew', async () => {
  const lost = Promise.reject(new Error('timeout'))
  const { list, ids } = open({ ...rows(1, 2), freshPage: lost }, { ...rows(2, 3), hasMore: false })
  await list.loadData()
  expect([ids(), list.listStates.failed]).toEqual([[1, 2], true])
  await list.retryList()
  expect([ids(), asked, isToasted]).toEqual([[2, 3], [0, 0], false])
})

test('an empty list is renewed without a sign of it, also when that fails', async () => {
  const renewal = held<Reply>()
  const { list, ids } = open({ ...rows(), hasMore: false }, renewal.reply, new Error('timeout'))
  await list.loadData()
  const renewed = list.revalidateList()
  expect(list.listStates).toMatchObject({ loading: false, hasMore: false })
  renewal.give({ ...rows(1), hasMore: false })
  await renewed
  expect(ids()).toEqual([1])
  await list.revalidateList()
  expect([ids(), list.listFailed]).toEqual([[1], false])
})
