/*
 * Mounts the overview and the page of one verification with a fake server that at first doesn't
 * answer status requests, then does. Both pages must show a failure rather than an offer to apply,
 * and recover on a retry.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { type FakeReply, fakeServer, ok } from '@/testing/fakeServer'
import { setToken, setUserInfo } from '@/utils/login/session'
import { privacy } from '@/utils/privacy'
import PersonStatus from '../geren.vue'
import Hub from '../renzheng.vue'

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  localStorage.clear()
  privacy.markAgreed()
  setToken(`t ${Math.random()}`)
  setUserInfo({ userId: 1 })
})

/**
 * Renders the `foot` slot too, so that its texts are part of `wrapper.text()`.
 */
const Frame = defineComponent({ template: '<div><slot /><slot name="foot" /></div>' })

test.each([
  ['the overview of verifications', Hub],
  ['the page of one verification', PersonStatus],
])('%s offers no application before the status is known, and can retry', async (_name, page) => {
  // Read anew at each request, so assigning it later makes the retry succeed.
  let reply: FakeReply | 'no reply' = 'no reply'
  fakeServer(({ path }) => (path.endsWith('status') ? reply : ok({ nickname: '林小舟' })))
  const wrapper = mount(page, { global: { stubs: { ScrollPage: Frame } } })
  const { vm } = wrapper
  const text = () => wrapper.text()
  const load = vm.reloadForOfflineRetry()
  expect(text()).not.toContain('去认证')
  await load
  await flushPromises()
  expect(text()).toContain('加载失败')
  // `textOf` would give an unknown status the text for "none", which must not be shown as fact.
  expect(text()).not.toMatch(/去认证|未认证/)

  reply = ok({ renzhengGr: 2, renzhengQy: 2, renzhengJs: 2 })
  await vm.reloadForOfflineRetry()
  expect(text()).toContain('已认证')
  expect(text()).not.toContain('加载失败')
})
