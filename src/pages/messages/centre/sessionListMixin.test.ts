/*
 * Runs the mixin in a bare component against a fake server with seven conversations, and follows
 * one list through paging, a failed page and a silent refresh.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { chatApi, type ChatSession } from '@/api/chat'
import { sessionListMixin } from './sessionListMixin'

const PAGE_SIZE = 3

test('the list loads page by page to its end, and a refresh covers all loaded pages', async () => {
  const stored = Array.from({ length: 7 }, (_, i) => ({ sessionId: i + 1, unreadCount: 1 }) as ChatSession)
  const getSessions = vi.spyOn(chatApi, 'getSessions').mockImplementation(async (_options, offset = 0) => {
    const list = stored.slice(offset, offset + PAGE_SIZE)
    return {
      code: 0,
      msg: '',
      data: { list, total: list.length, hasMore: offset + PAGE_SIZE < stored.length },
    }
  })
  const { vm } = mount(defineComponent({ mixins: [sessionListMixin], template: '<div />' }))
  const unread = () => vm.sessionList.map(({ unreadCount }) => unreadCount)
  await vm.loadSessions()
  expect(unread()).toHaveLength(PAGE_SIZE)

  getSessions.mockRejectedValueOnce(new Error('timeout'))
  await vm.loadMoreSessions()
  expect([unread().length, vm.moreFailed]).toEqual([PAGE_SIZE, true])
  // The failed call has already raised `sessionPages` to 2, so the first call here asks for three
  // pages and gets all seven rows. The others return at once because `hasMoreSessions` is false.
  for (let i = 0; i < 4; i++) await vm.loadMoreSessions()
  expect([unread().length, vm.hasMoreSessions]).toEqual([stored.length, false])

  // The seventh row is on the last page, so reloading only the first page would miss this change.
  stored[6] = { ...stored[6], unreadCount: 0 }
  await vm.loadSessions(true)
  expect(unread()).toEqual([1, 1, 1, 1, 1, 1, 0])
})
