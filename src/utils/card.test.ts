/*
 * Checks how replies to a business card request become a result and a toast, including the retry
 * that `http` makes by itself.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as dialogs from '@/platform/dialogs'
import { fakeServer, ok, refused } from '@/testing/fakeServer'
import { sendBusinessCard } from './card'
import { setToken } from './login/session'
import { privacy } from './privacy'
import { http } from './request'

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  privacy.markAgreed()
  setToken('t')
})

test('a retry after a lost reply counts as sent, a card sent earlier as a duplicate', async () => {
  // The first reply goes to '/any'. The first card gets no reply, and its retry gets the last
  // `ok()`. The list is then empty, so the second card is refused with 409, which counts as a
  // duplicate.
  const replies = [ok(), 'no reply' as const, ok()]
  fakeServer(() => replies.shift() ?? refused(409, '您已向该用户递出过名片'))
  await http.get('/any') // writes are only retried once the server has replied
  expect(await sendBusinessCard(2)).toMatchObject({ ok: true, duplicate: false })
  expect(await sendBusinessCard(2)).toMatchObject({ ok: true, duplicate: true })
})

// The refusal's own text is shown, while a lost connection gives the general message.
test.each([
  { reply: 'no reply' as const, message: '名片发送失败，请稍后重试' },
  { reply: refused(400, '对方不接收名片'), message: '对方不接收名片' },
])('a failure is explained in words for users: $message', async ({ reply, message }) => {
  fakeServer(() => reply)
  const toast = vi.spyOn(dialogs, 'toast')
  expect(await sendBusinessCard(2)).toMatchObject({ ok: false })
  expect(toast).toHaveBeenLastCalledWith(message)
})
