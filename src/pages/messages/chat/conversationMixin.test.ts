/*
 * Runs the conversation mixin, together with the one that sends messages, against a fake server
 * whose messages are kept in the array `stored`. `open` mounts the component, waits for the first
 * page and returns the handles that a test needs: it changes `stored`, calls a method or emits an
 * event, and compares the listed texts. Message ids count from 1 and equal the texts, so a list of
 * texts also shows gaps, duplicates and wrong order. `syncMessages(1)` acts as an announcement for
 * this chat, and `syncMessages()` as a periodic check.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, onTestFinished, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { chatApi, type ChatMessage } from '@/api/chat'
import { PlatformError } from '@/platform/errors'
import * as events from '@/platform/events'
import { deferredReply } from '@/testing/fakeServer'
import { ApiError } from '@/utils/request'
import { conversationMixin } from './conversationMixin'
import type { ListedMessage } from './listedMessage'
import { chatMediaSendMixin } from './sending/chatMediaSendMixin'

const Chat = defineComponent({
  mixins: [conversationMixin, chatMediaSendMixin],
  methods: {
    async findConversation(): Promise<boolean> {
      // Opening loads messages only if an id is set here; `syncMessages(1)` and the deletion
      // events are compared with it as well.
      this.sessionId = 1
      return true
    },
  },
  template: '<div />',
})

/** An open conversation on a fake server with this many messages, sent one per second. */
async function open(count: number) {
  const start = Date.now() - count * 1000
  const stored: ChatMessage[] = []
  const addMessages = (count: number): void => {
    for (let i = 0; i < count; i++) {
      const [messageId, addtime] = [stored.length + 1, start + stored.length * 1000]
      stored.push({ messageId, addtime, content: `${messageId}`, isRecall: false } as ChatMessage)
    }
  }
  addMessages(count)
  const getMessages = vi.spyOn(chatApi, 'getMessages').mockImplementation(async (_chat, before, size) => {
    const older = stored.filter(({ messageId }) => !before || Number(messageId) < Number(before))
    // Pages run from the newest message to the oldest. The copies matter: with shared objects, a
    // later change to `stored` would show up in the list without any request.
    return { code: 0, msg: '', data: structuredClone(older.toReversed().slice(0, size)) }
  })
  vi.spyOn(chatApi, 'getMessagesAfter').mockImplementation(async (_chat, after, size) => {
    const newer = stored.filter(({ messageId }) => Number(messageId) > Number(after))
    // Takes the messages that directly follow `after` and only then reverses them. Reversing first
    // would return the newest ones and leave a gap.
    return { code: 0, msg: '', data: structuredClone(newer.slice(0, size).toReversed()) }
  })
  const { vm } = mount(Chat, { global: { mocks: { $page: { el: document.body } } } })
  await vm.initData()
  await flushPromises()
  const texts = (): string[] => vm.messageList.map(({ content }) => content)
  return { vm, stored, addMessages, getMessages, texts }
}

test('a periodic check also finds recalls that were never announced', async () => {
  const { vm, stored, addMessages, texts } = await open(50)
  await vm.loadMessages()
  expect(texts()).toHaveLength(40)

  // Message 15 is among the 40 listed ones, 11 to 50. After the check the list must run from 11 to
  // 62, with the text of 15 gone.
  Object.assign(stored[14], { isRecall: true, content: '' })
  addMessages(12)
  await vm.syncMessages()
  expect(texts()).toEqual(stored.slice(10).map(({ content }) => content))
})

test('an announced message costs one request, and a periodic check does not load the whole history', async () => {
  const { vm, addMessages, getMessages } = await open(400)
  for (let page = 1; page < 12; page++) await vm.loadMessages()
  // Forgets the calls made so far but keeps the fake replies.
  getMessages.mockClear()
  addMessages(1)
  await vm.syncMessages(1)
  expect(getMessages).toHaveBeenCalledTimes(1)

  await vm.syncMessages()
  // The call for the announced message is still counted, so the periodic check itself may make
  // seven requests at most, although twelve pages are loaded.
  expect(getMessages.mock.calls.length).toBeLessThan(9)
})

test('a removed member sees the reason and keeps the loaded messages', async () => {
  const { vm, getMessages, texts } = await open(3)
  // A timeout must not count as a refusal: once `refusal` is set, `syncMessages` returns at once
  // and no further check is made.
  getMessages.mockRejectedValueOnce(new Error('timeout'))
  await vm.syncMessages(1)
  expect(vm.refusal).toBe('')

  getMessages.mockRejectedValueOnce(new ApiError('无权访问该会话', { code: 460, msg: '', data: null }))
  await vm.syncMessages(1)
  expect([vm.refusal, texts()]).toEqual(['无权访问该会话', ['1', '2', '3']])
})

test('after a jump far back the history loads in both directions, and new messages wait at its end', async () => {
  const { vm, stored, addMessages, texts } = await open(1000)
  const all = (from: number, to: number) => stored.slice(from - 1, to).map(({ content }) => content)
  await vm.jumpToMessage('500', 0)
  // Message 500 is too far back for the ten pages that a jump searches, so the list is replaced by
  // the messages around it, 481 to 520.
  expect([vm.scrollTarget.messageId, texts()]).toEqual(['500', all(481, 520)])

  addMessages(1)
  await vm.syncMessages(1)
  await vm.loadMoreMessages()
  await vm.loadNewerMessages()
  // Each direction adds 20 messages. Message 1001 is held back, because listing it straight after
  // 540 would hide the gap between them.
  expect(texts()).toEqual(all(461, 540))

  while (vm.hasNewer) await vm.loadNewerMessages()
  addMessages(1)
  await vm.syncMessages(1)
  // Once the newer pages have reached the end, an announced message such as 1002 is appended
  // again.
  expect(texts()).toEqual(all(461, 1002))
})

test('a message sent from far back appears after the newest messages', async () => {
  const { vm, stored, texts } = await open(1000)
  const send = vi.spyOn(chatApi, 'sendMessage')
  onTestFinished(() => void send.mockRestore())
  send.mockImplementation(async (_chat, content, _type, _url, extras) => {
    // The extras are stored too, so a later check gets back what the client sent along with the
    // message.
    stored.push({ messageId: 1001, addtime: 1, content, isMe: true, ...extras } as ChatMessage)
    return { code: 0, msg: '', data: { messageId: 1001 } as never }
  })
  await vm.jumpToMessage('500', 0)
  await vm.send({ messageType: 0, content: '找到了' })
  await flushPromises()
  expect(texts().slice(-3)).toEqual(['999', '1000', '找到了'])
  expect(vm.hasNewer).toBe(false)
})

const lost = new PlatformError('request', 'no reply')

test('a message whose reply was lost is shown as sent, even if the first check fails too', async () => {
  const { vm, stored, getMessages } = await open(3)
  const send = vi
    .spyOn(chatApi, 'sendMessage')
    .mockImplementation(async (_chat, content, _type, _url, extras) => {
      stored.push({ messageId: 4, addtime: 1, content, isMe: true, ...extras } as ChatMessage)
      // The message is stored before both failures, so the server has it while the client knows of
      // neither the message nor its id.
      getMessages.mockRejectedValueOnce(lost)
      throw lost
    })
  expect(await vm.send({ messageType: 0, content: '收到了吗' })).toBe(true)
  expect(vm.messageList.at(-1)).toMatchObject({ messageId: 4, content: '收到了吗', _status: 'sent' })
  expect(vm.messageList).toHaveLength(4)
  // Sending again would have stored a second copy; the message has to be found by checking.
  expect(send).toHaveBeenCalledTimes(1)
})

test('a check that hangs delays new messages only for a few seconds', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { vm, addMessages, getMessages, texts } = await open(3)
  // Rejects only when the caller's own time limit has passed, or after 30 seconds without one. The
  // test therefore passes only if the check sets a limit well below six seconds and is then
  // repeated.
  const hang: typeof chatApi.getMessages = (_chat, _before, _size, _seen, options) =>
    new Promise((_resolve, reject) => setTimeout(reject, options?.timeout ?? 30_000, lost))
  getMessages.mockImplementationOnce(hang)
  addMessages(1)
  void vm.syncMessages(1)
  await vi.advanceTimersByTimeAsync(6000)
  expect(texts()).toHaveLength(4)
})

test('new messages appear while the request for an older page is pending', async () => {
  const { vm, addMessages, getMessages, texts } = await open(50)
  const older = deferredReply<never>()
  // This reply stays pending until the test ends, so message 51 can appear only if the check
  // doesn't wait for the older page.
  getMessages.mockReturnValueOnce(older.reply)
  void vm.loadMoreMessages()
  addMessages(1)
  await vm.syncMessages(1)
  expect(texts().at(-1)).toBe('51')
})

// Both ends of `gone` are included: [2, 2] removes just message 2, and [0, 2] removes 1 and 2. The
// unsent message has no server id and stays in every case.
test.each([
  { what: 'one message', frame: { sessionId: 1, gone: [2, 2] }, left: ['1', '3', 'unsent'] },
  { what: 'all messages up to one', frame: { sessionId: 1, gone: [0, 2] }, left: ['3', 'unsent'] },
  {
    what: 'messages of another chat',
    frame: { sessionId: 2, gone: [0, 9] },
    left: ['1', '2', '3', 'unsent'],
  },
])('after deleting $what on another device, $left are left here', async ({ frame, left }) => {
  const { vm, texts } = await open(3)
  vm.messageList.push({ messageId: 'temp_1', content: 'unsent' } as ListedMessage)
  events.emit('bz:message', frame)
  expect(texts()).toEqual(left)
})
