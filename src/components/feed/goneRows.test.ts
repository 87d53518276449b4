/*
 * Runs one scenario for three ways in which posts leave a feed: their author is blocked, a post is
 * deleted, or the user dislikes it. Two pages are loaded, the server's list shrinks and the
 * notification is sent. The list must then drop the rows, update its offline copy and fetch the
 * post that has moved up.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { type ListPage, pagedListMixin } from '@/components/list/pagedListMixin'
import * as events from '@/platform/events'
import { clearNolikeIds, dropFromLists, markNolike } from '@/utils/marks/nolike'
import { offlineCache } from '@/utils/offline/offlineCache'
import { offlineListMixin } from '@/utils/offline/offlineListMixin'
import { blockedAuthorMixin } from './blockedAuthorMixin'
import { nolikeListMixin } from './nolikeListMixin'

// Marked ids outlive a mounted list, so post 1 from the last case could otherwise be filtered out
// of another case's list.
beforeEach(clearNolikeIds)

test.each([
  {
    gone: 'posts of a blocked user',
    isGone: ({ addcode }: { addcode: number }) => addcode === 7,
    notify: () => events.emit('bz:user-blocked', { userId: '7' }),
    left: [2, 4],
    next: 6,
  },
  {
    gone: 'a deleted post',
    isGone: ({ id }: { id: number }) => id === 2,
    notify: () => dropFromLists('2'),
    left: [1, 3, 4],
    next: 5,
  },
  {
    gone: 'a disliked post',
    isGone: ({ id }: { id: number }) => id === 1,
    notify: () => markNolike(1),
    left: [2, 3, 4],
    next: 5,
  },
])('$gone: removed, and the next page skips no post', async ({ isGone, notify, left, next }) => {
  const posts = [1, 2, 3, 4, 5, 6].map((id) => ({ id, addcode: id % 2 ? 7 : 8 }))
  const server = { posts }
  const List = defineComponent({
    mixins: [pagedListMixin, offlineListMixin, blockedAuthorMixin, nolikeListMixin],
    data: () => ({ postList: [] as typeof posts }),
    methods: {
      offlineCacheKey: () => 'feed',
      loadListPage: async (page: number): Promise<ListPage> => ({
        rows: server.posts.slice(page * 2, page * 2 + 2),
        hasMore: true,
      }),
    },
    template: '<ul />',
  })
  const { vm } = mount(List, { global: { mocks: { $page: {} } } })
  const ids = () => vm.postList.map(({ id }) => id)
  await vm.loadData()
  await vm.loadData()

  // Without post 2, for example, the server's page 1 changes from [3, 4] to [4, 5], and going on
  // with page 2 would skip 5.
  server.posts = posts.filter((post) => !isGone(post))
  notify()
  expect(ids()).toEqual(left)
  // Read without waiting: the cache must match the shortened list as soon as the notification
  // returns.
  expect(offlineCache.read('feed')!.payload.list).toEqual(vm.postList)
  await vi.waitFor(() => expect(ids()).toEqual([...left, next]))
})
