/*
 * Checks that forwarding the same message again reuses its client id until the server has replied,
 * and takes a new one afterwards. Each attempt stores the payload again and mounts a new page, so
 * the id can't depend on the page instance.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import * as storage from '@/platform/storage'
import { fakeServer, ok } from '@/testing/fakeServer'
import { privacy } from '@/utils/privacy'
import { storeForwardPayload } from './chat/menu/forwarding'
import type { ListedMessage } from './chat/listedMessage'
import ForwardPage from './forward.vue'

test('forwarding again after a lost reply sends no second message, after a reply it does', async () => {
  storage.set('user_info', { userId: 9 })
  vi.spyOn(privacy, 'isAgreed').mockReturnValue(true)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const arrived = new Set<string>()
  let lostReplies = 2 // to the first request and to its automatic retry
  fakeServer(({ path, body }) => {
    if (path === '/open/chat/private') return ok({ sessionId: 2 })
    if (path !== '/open/chat/send') return ok({ list: [], hasMore: false })

    // A set counts distinct ids, so a repeated request with the same id doesn't add to it.
    arrived.add(new URLSearchParams(body ?? '').get('clientMsgId')!)
    return lostReplies-- > 0 ? 'no reply' : ok({})
  })

  const seen: number[] = []
  for (let attempt = 0; attempt < 3; attempt++) {
    storeForwardPayload({ messageId: 5, messageType: 0, content: '你好', imageUrl: '' } as ListedMessage)
    const mocks = { $page: { el: document.body } }
    const page = mount(ForwardPage, { shallow: true, global: { mocks } }).vm
    page.selectedIds = [2]
    await page.doForward()
    seen.push(arrived.size)
  }
  // Attempt one loses both requests, attempt two gets a reply under the same id, and attempt three
  // sends a second id.
  expect(seen).toEqual([1, 1, 2])
})
