/*
 * Lets two profile requests overlap on the profile page and checks that the older reply, arriving
 * last, is ignored.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import * as events from '@/platform/events'
import { type FakeReply, fakeServer, deferredReply, ok } from '@/testing/fakeServer'
import ProfilePage from './edit.vue'

test('a late reply with the old profile does not replace the saved one', async () => {
  const profile = (company: string): FakeReply => ok({ company, tags: [] })
  const outdated = deferredReply<FakeReply>()
  // Replies are handed out in the order of the requests: the first waits for `give`, the second
  // brings the new company at once.
  const replies = [outdated.reply, profile('新公司')]
  fakeServer(({ path }) => (path === '/open/mine/profile' ? replies.shift()! : ok({ list: [] })))
  const page = mount(ProfilePage, { global: { stubs: ['status-bar', 'OfflineGate'] } })
  void page.vm.loadUserProfile()
  events.emit('mine:profile-updated')
  await flushPromises()
  // By now the newer profile has been handled, so this reply comes too late.
  outdated.give(profile('旧公司'))
  await flushPromises()
  expect(page.text()).toContain('新公司')
})
