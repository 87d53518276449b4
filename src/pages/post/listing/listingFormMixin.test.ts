import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { fakeServer, ok, refused } from '@/testing/fakeServer'
import { setToken, setUserInfo } from '@/utils/login/session'
import { privacy } from '@/utils/privacy'
import PostVisa from '../post_visa.vue'

test('a step that the server refuses shows how the thing stands by now', async () => {
  const visa = { id: 7, statusid: 1, statusremark: '', name: '德国签证', info: '' }
  fakeServer(({ path }) => (path.endsWith('withdraw') ? refused(409, '商品不在审核中') : ok(visa)))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  privacy.markAgreed()
  setUserInfo({ userId: 1 })
  setToken('t')
  const form = mount(PostVisa, { shallow: true }).vm
  await form.openForm('7')
  expect(form.stage).toBe('inReview')

  visa.statusid = 2 // approved meanwhile
  form.withdraw()
  form.onConfirmClick()
  await expect.poll(() => form.stage).toBe('public')
  expect(form.tip).toContain('已上架')
})
