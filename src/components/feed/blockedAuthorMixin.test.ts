/*
 * Blocks an author whose posts sit in a list of two loaded pages, and checks both steps of the
 * clean-up. The rows go at once, and then a page is loaded again to close the gap that the shorter
 * server list leaves.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { type ListPage, pagedListMixin } from '@/components/list/pagedListMixin'
import * as events from '@/platform/events'
import { blockedAuthorMixin } from './blockedAuthorMixin'

test('the posts of somebody who is blocked leave a loaded list, and none behind them is missed', async () => {
  const posts = [1, 2, 3, 4, 5, 6].map((id) => ({ id, addcode: id % 2 ? 7 : 8 }))
  const server = { posts }
  const List = defineComponent({
    mixins: [pagedListMixin, blockedAuthorMixin],
    data: () => ({ postList: [] as typeof posts }),
    methods: {
      loadListPage: async (page: number): Promise<ListPage> => ({
        rows: server.posts.slice(page * 2, page * 2 + 2),
        hasMore: true,
      }),
    },
    template: '<ul />',
  })
  const { vm } = mount(List)
  const ids = () => vm.postList.map(({ id }) => id)
  await vm.loadData()
  await vm.loadData()

  // The server now holds 2, 4, 6, so its page 1 is [6] instead of [3, 4]. Going on with page 2
  // would miss post 6.
  server.posts = posts.filter(({ addcode }) => addcode !== 7)
  events.emit('bz:user-blocked', { userId: '7' })
  expect(ids()).toEqual([2, 4])
  await vi.waitFor(() => expect(ids()).toEqual([2, 4, 6]))
})
