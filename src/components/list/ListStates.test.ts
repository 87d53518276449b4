import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import * as view from '@/platform/view'
import ListStates from './ListStates.vue'
import { type ListPage, pagedListMixin } from './pagedListMixin'

/** A tab that holds its own list, so short that its end never leaves the screen. */
const Tab = defineComponent({
  components: { ListStates },
  mixins: [pagedListMixin],
  data: () => ({ postList: [] as { id: number }[], replies: [] as (ListPage | Error)[] }),
  methods: {
    async loadListPage(): Promise<ListPage> {
      const reply = this.replies.shift()!
      if (reply instanceof Error) throw reply
      return reply
    },
  },
  template: `<ListStates v-bind="listStates"><p v-for="post in postList">{{ post.id }}</p></ListStates>`,
})

const page = (ids: number[], hasMore = true): ListPage => ({ rows: ids.map((id) => ({ id })), hasMore })

beforeEach(() => {
  vi.spyOn(dialogs, 'toast').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(view, 'measure').mockResolvedValue([null])
  vi.spyOn(view, 'watchNearEnd').mockImplementation((owner, selector, _marginPx, reached) => {
    if ((owner.$el as HTMLElement).querySelector(selector)) reached()
    return () => {}
  })
})

const rowsOf = (tab: { findAll(selector: string): { text(): string }[] }) =>
  tab.findAll('.rows > p').map((row) => row.text())

test('a list that waits for its first request asks for nothing by itself and is not called empty', async () => {
  const tab = mount(Tab, { data: () => ({ replies: [page([1])] }) })
  await flushPromises()
  expect(tab.vm.replies).toHaveLength(1)
  expect(tab.text()).toBe('')
})

test('pages follow as long as the end is in sight; one that fails waits for the reader', async () => {
  const replies = [page([1]), page([2]), new Error('timeout'), page([3]), page([4], false), page([5])]
  const tab = mount(Tab, { data: () => ({ replies }) })
  void tab.vm.loadData()
  await flushPromises()
  expect(rowsOf(tab)).toEqual(['1', '2'])

  await tab.get('button').trigger('click')
  await flushPromises()
  expect(rowsOf(tab)).toEqual(['1', '2', '3', '4'])
})

test('a list goes on when the reader has hidden all that a page brought', async () => {
  const tab = mount(Tab, { data: () => ({ replies: [page([1]), page([2], false)] }) })
  tab.vm.$watch('postList', (posts: { id: number }[]) => {
    if (posts.some(({ id }) => id === 1)) tab.vm.postList = posts.filter(({ id }) => id !== 1)
  })
  void tab.vm.loadData()
  await flushPromises()
  expect(rowsOf(tab)).toEqual(['2'])
})

test.each([
  { rule: 'nothing there', reply: page([], false), says: '暂无相关内容' },
  { rule: 'an empty page that promises more', reply: page([]), says: '暂无相关内容' },
  { rule: 'a first page that fails', reply: new Error('timeout'), says: '加载失败，点击重试' },
])('$rule: the user reads "$says"', async ({ reply, says }) => {
  const tab = mount(Tab, { data: () => ({ replies: [reply] }) })
  void tab.vm.loadData()
  await flushPromises()
  expect(tab.text()).toBe(says)
})
