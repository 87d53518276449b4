/*
 * Mounts a minimal tab built from homeFeedMixin and checks that the toast for the end of the feed
 * appears only while that tab's page is in front.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'
import { feedCard } from '@/components/feed/feedItems'
import { homeFeedMixin } from './homeFeedMixin'

// Keeps the real functions but makes the exports mockable, which the page stack below needs.
vi.mock('@/platform/navigation', { spy: true })

const Tab = defineComponent({
  mixins: [
    homeFeedMixin({
      tag: 'tab',
      cacheKey: '',
      // An empty last page: hasMore is false at once, so one load reaches the end.
      load: async () => ({
        code: 0,
        msg: '',
        data: { list: [], hasMore: false, total: 0, page: 0, totalPages: 0 },
      }),
      toCard: feedCard,
      published: { route: '/pages/info/info' },
    }),
  ],
  render: () => null,
})

test.each([
  { place: 'in front', says: 1 },
  { place: 'left or covered', says: 0 },
])('a tab that is $place shows $says toasts at the end of its feed', async ({ place, says }) => {
  const toast = vi.spyOn(dialogs, 'toast').mockImplementation(() => {})
  // Drops calls recorded by the previous case, so each count covers one case.
  toast.mockClear()
  const own = { el: document.body } as navigation.PageHandle
  // The stack holds either this tab's own page handle or a different object.
  vi.mocked(navigation.pages).mockReturnValue([place === 'in front' ? own : ({} as navigation.PageHandle)])
  const { vm } = mount(Tab, { global: { mocks: { $page: own } } })
  await vm.loadData()
  expect(vm.hasMore).toBe(false)
  expect(toast).toHaveBeenCalledTimes(says)
})
