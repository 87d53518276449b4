/*
 * Checks that a login reply is dropped if another user's session began while the request was under
 * way.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { fakeServer, type FakeReply, deferredReply, ok } from '@/testing/fakeServer'
import { auth } from '@/utils/auth'
import { privacy } from '@/utils/privacy'
import { loginMixin } from './loginMixin'

test('a late login reply does not replace the session of another user', async () => {
  privacy.markAgreed()
  const late = deferredReply<FakeReply>()
  const seen = fakeServer(() => late.reply)
  const { vm } = mount(defineComponent({ mixins: [loginMixin], render: () => null }))
  const reply = vm.send<object>('/open/auth/login', {}, { title: '', loading: '', failText: '' })
  // `send` notes the current token and user just before it posts. The other session must begin
  // after that, or it would count as the old one.
  await vi.waitFor(() => expect(seen).toHaveLength(1))

  auth.beginSession('token-2', { userId: 2 })
  late.give(ok({ token: 'token-1', userId: 1 }))
  vm.completeLogin((await reply)!, '')
  expect([auth.getToken(), auth.currentUserId()]).toEqual(['token-2', '2'])
})
