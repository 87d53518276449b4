import { flushPromises, mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import * as events from '@/platform/events'
import { type FakeReply, fakeServer, held, ok } from '@/testing/fakeServer'
import ProfilePage from './edit.vue'

test('who leaves an editor while it saves sees the new value, however late the old one comes', async () => {
  const profile = (company: string): FakeReply => ok({ company, tags: [] })
  const early = held<FakeReply>()
  const replies = [early.reply, profile('新公司')]
  fakeServer(({ path }) => (path === '/open/mine/profile' ? replies.shift()! : ok({ list: [] })))
  const page = mount(ProfilePage, { global: { stubs: ['status-bar', 'OfflineGate'] } })
  void page.vm.loadUserProfile()
  events.emit('mine:profile-updated')
  await flushPromises()
  early.give(profile('旧公司'))
  await flushPromises()
  expect(page.text()).toContain('新公司')
})
