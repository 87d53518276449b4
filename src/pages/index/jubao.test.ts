/*
 * Submits the report form twice in a row and counts the requests that reach the fake server. A
 * refused report may be sent again, while an accepted one blocks the second submission.
 */
import { shallowMount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeServer, ok, refused } from '@/testing/fakeServer'
import { privacy } from '@/utils/privacy'
import { setToken, setUserInfo } from '@/utils/login/session'
import ReportPage from './jubao.vue'

// Consent and a session are set before each case, so that submitting reaches the server.
beforeEach(() => {
  privacy.markAgreed()
  setToken('t')
  setUserInfo({ id: 1 })
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

test.each([
  { reply: refused(500, '稍后再试'), sent: 2 },
  { reply: ok(), sent: 1 },
])('two submissions in a row send $sent reports if the reply is $reply', async ({ reply, sent }) => {
  const seen = fakeServer(() => reply)
  const { vm } = shallowMount(ReportPage, { global: { stubs: { 'status-bar': true } } })
  Object.assign(vm.form, { type: 'lord', targetId: 5, reason: '垃圾广告' })
  await vm.submit()
  await vm.submit()
  expect(seen).toHaveLength(sent)
})
