import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import * as dialogs from '@/platform/dialogs'
import * as storage from '@/platform/storage'
import { fakeServer, ok, refused } from '@/testing/fakeServer'
import { privacy } from '@/utils/privacy'
import { keepForForward } from './chat/menu/forwarding'
import type { ListedMessage } from './chat/listedMessage'
import ForwardPage from './forward.vue'

const [ANNA, BEN, CARL] = [1, 2, 3]

/** What the server holds: the sender's names of the messages, by whom they went to. */
let arrived: Record<number, Set<string>>
/** How the next message to somebody fares. */
let mishaps: Record<number, 'reply lost' | 'refused'>

beforeEach(() => {
  storage.set('user_info', { userId: 9 })
  vi.spyOn(privacy, 'isAgreed').mockReturnValue(true)
  vi.spyOn(dialogs, 'toast').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  arrived = { [ANNA]: new Set(), [BEN]: new Set(), [CARL]: new Set() }
  mishaps = {}
  fakeServer(({ path, body }) => {
    const form = new URLSearchParams(body ?? '')
    if (path === '/open/chat/private') return ok({ sessionId: Number(form.get('targetUserId')) })
    if (path !== '/open/chat/send') return ok({ list: [], hasMore: false })

    const chat = Number(form.get('sessionId'))
    const mishap = mishaps[chat]
    delete mishaps[chat]
    if (mishap === 'refused') return refused(460, '对方已拒收你的消息')
    arrived[chat].add(form.get('clientMsgId')!)
    return mishap ? 'no reply' : ok({})
  })
})

function open() {
  keepForForward({ messageId: 5, messageType: 0, content: '你好', imageUrl: '' } as ListedMessage)
  const page = mount(ForwardPage, { shallow: true, global: { mocks: { $page: { el: document.body } } } })
  return page.vm
}

const counts = (): number[] => [ANNA, BEN, CARL].map((friend) => arrived[friend].size)

test('those who got nothing stay chosen, and a second try reaches them alone, and once', async () => {
  const page = open()
  const leave = vi.spyOn(page, 'stepLater')
  page.selectedIds = [ANNA, BEN, CARL]
  mishaps = { [BEN]: 'reply lost', [CARL]: 'refused' }
  await page.doForward()
  expect(dialogs.toast).toHaveBeenLastCalledWith('已转发 1 人，2 人失败')
  expect([page.selectedIds, counts()]).toEqual([
    [BEN, CARL],
    [1, 1, 0],
  ])
  expect(leave).not.toHaveBeenCalled()

  await page.doForward()
  expect(counts()).toEqual([1, 1, 1])
  expect(leave).toHaveBeenCalled()
})

test('after a lost reply the same message from a new page is still one; forwarded anew it is another', async () => {
  mishaps = { [BEN]: 'reply lost' }
  const seen = []
  for (let attempt = 0; attempt < 3; attempt++) {
    const page = open()
    page.selectedIds = [BEN]
    await page.doForward()
    await flushPromises()
    seen.push(arrived[BEN].size)
  }
  expect(seen).toEqual([1, 1, 2])
})
