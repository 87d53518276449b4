/*
 * Drives the share sheet by tapping buttons by name and checks the requests, events and toasts
 * that follow. `startServer` answers for fans and chats and hands other requests to `send`;
 * `openSheet` mounts the sheet, waits until it is no longer busy and returns helpers. There are
 * two ways to reach a fan: choosing one on the first view and submitting the form, which closes
 * the sheet, or opening the list and using the fan's own send button, which leaves it open.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { offerBackToLayers } from '@/platform/systemBack'
import * as storage from '@/platform/storage'
import {
  deferredReply,
  type FakeReply,
  fakeServer,
  ok,
  refused,
  type SeenRequest,
} from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import * as loginGuard from '@/utils/login/loginGuard'
import { privacy } from '@/utils/privacy'
import { setToken, setUserInfo } from '@/utils/login/session'
import ShareSheet from './ShareSheet.vue'

const POST = { title: '开展|了', cardLink: '/pages/info/info?id=7', type: 'txt', imageUrl: 'a.jpg' }
/**
 * The two records name their fields differently, and their avatars are a quoted link and the text
 * `null`, so both shapes pass through `toFan`.
 */
const FANS = [
  { userId: 2, nickname: '林小舟', avatar: '"lin.jpg"' },
  { id: 3, addname: '陈屿', avatar: 'null' },
]

const ensureLogin = vi.spyOn(loginGuard, 'ensureLogin')

/** Fake server with the given fans; `send` replies to messages. */
function startServer({
  fans = FANS,
  send = (_request: SeenRequest): FakeReply => ok({}),
} = {}): SeenRequest[] {
  return fakeServer((request) => {
    if (request.path === '/open/user/fans') return ok({ list: fans })
    // Only fan 2 gets a session. Sharing with fan 3 therefore ends in the toast for a chat that
    // can't be created.
    if (request.path === '/open/chat/chat') return ok({ sessionId: request.query.userId === '2' ? 20 : null })
    return send(request)
  })
}

const sentOf = (seen: SeenRequest[]) =>
  seen.filter(({ path }) => path === '/open/chat/send').map(({ body }) => Object.fromEntries(body))

async function openSheet(props = {}) {
  // Passes `visible` back as `v-model` would, so that the sheet can close itself.
  const sheet = mount(ShareSheet, {
    props: {
      visible: true,
      shareInfo: POST,
      'onUpdate:visible': (visible: boolean) => sheet.setProps({ visible }),
      ...props,
    },
    global: { directives: { focus: {} }, stubs: { transition: true } },
  })
  await vi.waitFor(() => expect(sheet.find('[aria-busy="true"]').exists()).toBe(false))
  const tap = (name: string) => {
    // The label wins over the text: a send button in the list reads `发送` but is tapped as
    // `发送给林小舟`, while `buttons` returns the text.
    const button = sheet
      .findAll('button')
      .find((found) => (found.attributes('aria-label') ?? found.text()) === name)
    return button!.trigger('click')
  }
  const buttons = () => sheet.findAll('button').map((button) => button.text())
  return { sheet, tap, buttons }
}

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  localStorage.clear()
  privacy.markAgreed()
  setToken('token')
  setUserInfo({ userId: 1 })
})

test('a fan gets the card, then the message, and the sheet closes', async () => {
  const seen = startServer()
  const { sheet, tap } = await openSheet()
  await tap('林小舟')
  await sheet.find('input').setValue(' 去看看 ')
  await sheet.find('form').trigger('submit')
  await vi.waitFor(() => expect(sheet.emitted('close')).toHaveLength(1))

  // The card's parts are separated by `|`, so the one in the title is replaced by a full-width
  // `｜`. The author fields are empty because `POST` has none.
  const meta = '{"type":"txt","authorName":"","authorAvatar":"","authorDesc":"","desc":""}'
  const [card, words] = sentOf(seen)
  expect(card).toMatchObject({
    sessionId: '20',
    messageType: '2',
    content: `开展｜了|/pages/info/info?id=7|${meta}`,
    imageUrl: 'a.jpg',
  })
  expect(words).toMatchObject({ messageType: '0', content: '去看看' })
  expect(sheet.emitted('share-friend')).toEqual([[{ friend: expect.objectContaining({ addcode: '2' }) }]])
  expect(await shownToast()).toBe('分享成功')
})

// The id that counts is the 7 in the post's link. The homepage link also holds a 7, but as a user
// id, and is not counted. Each share counts, so the second one doubles the list.
test.each([
  { what: 'a post', shareInfo: POST, counted: ['7'] },
  { what: 'a homepage', shareInfo: { title: '林小舟', cardLink: '/pages/user/user?userId=7' }, counted: [] },
])('$what, shared with a fan and another app, is counted for: $counted', async ({ shareInfo, counted }) => {
  const seen = startServer()
  const sharedIds = () =>
    seen.filter(({ path }) => path === '/open/interaction/share').map(({ body }) => body.get('lordid'))
  const { sheet, tap } = await openSheet({ shareInfo })
  await tap('私信好友')
  await tap('发送给林小舟')
  await vi.waitFor(() => expect(sheet.emitted('share-friend')).toHaveLength(1))
  expect(sharedIds()).toEqual(counted)

  await sheet.setProps({ visible: false })
  await sheet.setProps({ visible: true })
  await vi.waitFor(() => expect(sheet.text()).toContain('微信好友'))
  await tap('微信好友')
  expect(sharedIds()).toEqual([...counted, ...counted])
})

test('idempotency: a retry sends the same message ids, so that nothing arrives twice', async () => {
  let tries = 0
  const seen = startServer({
    // Refuses just the first text message. The card doesn't raise `tries`, because `&&` stops at
    // the message type.
    send: ({ body }) => (body.get('messageType') === '0' && !tries++ ? refused(7, '太快了') : ok({})),
  })
  const { sheet, tap } = await openSheet()
  await tap('林小舟')
  await sheet.find('input').setValue('去看看')
  await sheet.find('form').trigger('submit')
  await vi.waitFor(async () => expect(await shownToast()).toBe('太快了'))
  // The toast may show before the first attempt has ended, so the test waits for that before it
  // submits again.
  await vi.waitFor(() => expect(sheet.vm.submitBusy).toBe(false))
  expect(sheet.emitted('close')).toBeUndefined()

  await sheet.find('form').trigger('submit')
  await vi.waitFor(() => expect(sheet.emitted('close')).toHaveLength(1))
  const ids = sentOf(seen).map(({ clientMsgId }) => clientMsgId)
  // Four sends carry two ids: card and text, then both again. The card was already accepted the
  // first time, so a new id would deliver it twice.
  expect(ids.slice(2)).toEqual(ids.slice(0, 2))
  expect(new Set(ids).size).toBe(2)
})

test('the list stays open and can send to several fans', async () => {
  startServer()
  const { sheet, tap, buttons } = await openSheet()
  await tap('私信好友')
  await tap('发送给林小舟')
  await vi.waitFor(() => expect(buttons()).toEqual(['✓', '发送', '取消']))
  await tap('发送给陈屿')
  await vi.waitFor(async () => expect(await shownToast()).toBe('创建会话失败'))
  // Fan 2 keeps the tick, and the button of fan 3 reads `发送` again after the failure.
  expect(buttons()).toEqual(['✓', '发送', '取消'])
  expect(sheet.emitted('close')).toBeUndefined()
})

test('a second tap deselects the fan and clears the message', async () => {
  startServer()
  const { sheet, tap, buttons } = await openSheet()
  await tap('林小舟')
  await sheet.find('input').setValue('去看看')
  // While a fan is chosen, the send button takes the place of the platforms and the cancel button.
  expect(buttons()).toEqual(['林小舟', '陈屿', '发送'])
  await tap('林小舟')
  expect(buttons()).toContain('取消')
  await tap('林小舟')
  expect(sheet.find('input').element.value).toBe('')
})

// The order of `platforms` has no effect: `['qq', 'msg']` still shows the private message first,
// as in `SHARE_PLATFORMS`.
test.each([
  {
    rule: 'all platforms',
    props: {},
    entries: ['私信好友', '微信好友', '朋友圈', 'QQ好友', 'QQ空间', '取消'],
  },
  {
    rule: 'the platforms that the page selects',
    props: { platforms: ['qq', 'msg'] },
    entries: ['私信好友', 'QQ好友', '取消'],
  },
  { rule: 'the QR code', props: { platforms: [], showQrcode: true }, entries: ['我的二维码', '取消'] },
])('without fans the sheet offers $rule', async ({ props, entries }) => {
  startServer({ fans: [] })
  const { buttons } = await openSheet(props)
  expect(buttons()).toEqual(entries)
})

test('a guest sees no fans and is asked to log in', async () => {
  // Removes the session that `beforeEach` has set up, so that the sheet opens for a guest.
  storage.clear()
  privacy.markAgreed()
  const seen = startServer()
  ensureLogin.mockReturnValueOnce(false)
  const { sheet, tap, buttons } = await openSheet()
  expect(buttons()[0]).toBe('私信好友')
  await tap('私信好友')
  expect(ensureLogin).toHaveBeenCalled()
  expect(buttons()[0]).toBe('私信好友')
  expect(seen).toEqual([])

  setToken('token')
  setUserInfo({ userId: 1 })
  await sheet.setProps({ visible: false })
  await sheet.setProps({ visible: true })
  await vi.waitFor(() => expect(buttons()).toContain('林小舟'))
})

test('a reopened sheet shows the known fans at once and adds new ones', async () => {
  // A copy, since the test adds to it later. The fake server holds this same array, so its next
  // reply includes the new fan.
  const fans = [...FANS]
  startServer({ fans })
  const { sheet, buttons } = await openSheet()
  fans.unshift({ userId: 4, nickname: '安娜', avatar: '' })
  await sheet.setProps({ visible: false })
  await sheet.setProps({ visible: true })
  // Checked right after reopening: the known fans must not disappear while the list loads again.
  expect(buttons()).toContain('林小舟')
  await vi.waitFor(() => expect(buttons().slice(0, 2)).toEqual(['安娜', '林小舟']))
})

test('a list that fails to load offers a retry', async () => {
  let isDown = true
  fakeServer(() => (isDown ? refused(500, '系统繁忙') : ok({ list: FANS })))
  const { tap, buttons } = await openSheet()
  await tap('私信好友')
  await vi.waitFor(() => expect(buttons()).toEqual(['加载失败，点击重试', '取消']))
  isDown = false
  await tap('加载失败，点击重试')
  await vi.waitFor(() => expect(buttons()).toEqual(['发送', '发送', '取消']))
})

test('the failure of an earlier request does not hide the fans that have loaded since', async () => {
  const first = deferredReply<FakeReply>()
  const replies = [first.reply, ok({ list: FANS })]
  fakeServer(() => replies.shift()!)
  const { vm } = mount(ShareSheet, { props: { shareInfo: POST } })
  const earlier = vm.loadFriends()
  await vm.loadFriends()
  first.give(refused(500, '服务器错误'))
  await earlier
  // The late failure must neither set the flag nor empty the list of two.
  expect([vm.friendList.length, vm.friendsFailed]).toEqual([2, false])
})

test('system back closes the sheet, and only the sheet', async () => {
  startServer()
  const { sheet } = await openSheet()
  expect(offerBackToLayers()).toBe(true)
  await vi.waitFor(() => expect(sheet.find('[role="dialog"]').exists()).toBe(false))
  // A closed sheet must no longer claim the back action.
  expect(offerBackToLayers()).toBe(false)
})
