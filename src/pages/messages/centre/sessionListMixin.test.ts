import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { chatApi, type ChatSession } from '@/api/chat'
import { sessionListMixin } from './sessionListMixin'

const AT_ONCE = 3

test('the list goes on to its end, and is renewed as far as it was read', async () => {
  const stored = Array.from({ length: 7 }, (_, i) => ({ sessionId: i + 1, unreadCount: 1 }) as ChatSession)
  const asked = vi.spyOn(chatApi, 'getSessions').mockImplementation(async (_options, offset = 0) => {
    const list = stored.slice(offset, offset + AT_ONCE)
    return { code: 0, msg: '', data: { list, total: list.length, hasMore: offset + AT_ONCE < stored.length } }
  })
  const { vm } = mount(defineComponent({ mixins: [sessionListMixin], template: '<div />' }))
  const unread = () => vm.sessionList.map(({ unreadCount }) => unreadCount)
  await vm.loadSessions()
  expect(unread()).toHaveLength(AT_ONCE)

  asked.mockRejectedValueOnce(new Error('timeout'))
  await vm.loadMoreSessions()
  expect([unread().length, vm.moreFailed]).toEqual([AT_ONCE, true])
  for (let i = 0; i < 4; i++) await vm.loadMoreSessions()
  expect([unread().length, vm.hasMoreSessions]).toEqual([stored.length, false])

  stored[6] = { ...stored[6], unreadCount: 0 }
  await vm.loadSessions(true)
  expect(unread()).toEqual([1, 1, 1, 1, 1, 1, 0])
})
