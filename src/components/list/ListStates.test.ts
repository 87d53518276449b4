/*
 * Mounts ListStates with the paged list mixin and follows a list through loading, infinite scroll,
 * failure and the empty state. `replies` is a queue from which each request takes the first
 * element, so what is left in it shows how many requests were made. The mocked `watchNearEnd`
 * reports the end at once, and pages therefore follow each other without scrolling.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import * as view from '@/platform/view'
import ListStates from './ListStates.vue'
import { type ListPage, pagedListMixin } from './pagedListMixin'

/** A list so short that its end is always visible. */
const Tab = defineComponent({
  components: { ListStates },
  mixins: [pagedListMixin],
  data: () => ({ postList: [] as { id: number }[], replies: [] as (ListPage | Error)[] }),
  methods: {
    async loadListPage(): Promise<ListPage> {
      const reply = this.replies.shift()!
      // An error in the queue stands for a failed request.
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
    // Reports only if the watched element exists, so a list that has taken its sentinel away loads
    // nothing more.
    if ((owner.$el as HTMLElement).querySelector(selector)) reached()
    return () => {}
  })
})

const rowsOf = (tab: { findAll(selector: string): { text(): string }[] }) =>
  tab.findAll('.rows > p').map((row) => row.text())

test('before its first request a list neither loads more nor shows the empty state', async () => {
  const tab = mount(Tab, { data: () => ({ replies: [page([1])] }) })
  await flushPromises()
  // The only reply is still in the queue, so no request was made.
  expect(tab.vm.replies).toHaveLength(1)
  expect(tab.text()).toBe('')
})

test('infinite scroll: pages load while the end is visible, and a failed one waits for a tap on retry', async () => {
  // The error stops loading after page 2. One tap brings 3 and, as the end is still visible, 4,
  // whose `hasMore` is false; the last reply must stay unused.
  const replies = [page([1]), page([2]), new Error('timeout'), page([3]), page([4], false), page([5])]
  const tab = mount(Tab, { data: () => ({ replies }) })
  void tab.vm.loadData()
  await flushPromises()
  expect(rowsOf(tab)).toEqual(['1', '2'])

  await tab.get('button').trigger('click')
  await flushPromises()
  expect(rowsOf(tab)).toEqual(['1', '2', '3', '4'])
})

test('the next page loads when all rows of the last one have been hidden', async () => {
  const tab = mount(Tab, { data: () => ({ replies: [page([1]), page([2], false)] }) })
  // Acts like a filter that hides row 1 as soon as it arrives. The list is empty then although
  // more pages exist, and must go on to row 2 instead of stopping.
  tab.vm.$watch('postList', (posts: { id: number }[]) => {
    if (posts.some(({ id }) => id === 1)) tab.vm.postList = posts.filter(({ id }) => id !== 1)
  })
  void tab.vm.loadData()
  await flushPromises()
  expect(rowsOf(tab)).toEqual(['2'])
})

// In the second case `hasMore` is true, but an empty page has to end the list: there is no further
// reply to take.
test.each([
  { rule: 'an empty list', reply: page([], false), text: '暂无相关内容' },
  { rule: 'an empty page with `hasMore`', reply: page([]), text: '暂无相关内容' },
  { rule: 'a failed first page', reply: new Error('timeout'), text: '加载失败，点击重试' },
])('$rule shows "$text"', async ({ reply, text }) => {
  const tab = mount(Tab, { data: () => ({ replies: [reply] }) })
  void tab.vm.loadData()
  await flushPromises()
  expect(tab.text()).toBe(text)
})
