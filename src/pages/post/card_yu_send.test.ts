/*
 * Mounts the sent-card page against a fake server and checks its button text twice: after the
 * status request is refused, and after an event that follows the other user's acceptance.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import * as events from '@/platform/events'
import { type FakeReply, fakeServer, ok, refused } from '@/testing/fakeServer'
import SentCardPage from './card_yu_send.vue'

test('shows a sent card although its status fails to load, and updates when the other user accepts', async () => {
  let status: FakeReply = refused(500, '系统繁忙')
  fakeServer(({ path }) => (path.endsWith('/card/status') ? status : ok({ nickname: '本' })))
  const page = mount(SentCardPage, {
    data: () => ({ userId: '2' }),
    global: { stubs: { 'status-bar': true } },
  })
  const button = () => page.get('.button-primary').text()
  await page.vm.loadData()
  expect([page.text().includes('本'), button()]).toEqual([true, '已递出名片'])

  // The server callback reads `status` at each request, so this assignment changes the next reply.
  status = ok({ status: 1, remainDays: 0 })
  events.emit('bz:unread-changed')
  await flushPromises()
  expect(button()).toBe('发消息')
})
