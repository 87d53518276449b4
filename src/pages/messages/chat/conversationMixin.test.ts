import { flushPromises, mount } from '@vue/test-utils'
import { expect, onTestFinished, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { chatApi, type ChatMessage } from '@/api/chat'
import { PlatformError } from '@/platform/errors'
import * as events from '@/platform/events'
import { held } from '@/testing/fakeServer'
import { ApiError } from '@/utils/request'
import { conversationMixin } from './conversationMixin'
import type { ListedMessage } from './listedMessage'
import { chatMediaSendMixin } from './sending/chatMediaSendMixin'

const Chat = defineComponent({
  mixins: [conversationMixin, chatMediaSendMixin],
  methods: {
    async findConversation(): Promise<boolean> {
      this.sessionId = 1
      return true
    },
  },
  template: '<div />',
})

/** An open conversation, in front of a server that has these messages, one a second. */
async function open(count: number) {
  const start = Date.now() - count * 1000
  const stored: ChatMessage[] = []
  const say = (more: number): void => {
    for (let i = 0; i < more; i++) {
      const [messageId, addtime] = [stored.length + 1, start + stored.length * 1000]
      stored.push({ messageId, addtime, content: `${messageId}`, isRecall: false } as ChatMessage)
    }
  }
  say(count)
  const asked = vi.spyOn(chatApi, 'getMessages').mockImplementation(async (_chat, before, size) => {
    const older = stored.filter(({ messageId }) => !before || Number(messageId) < Number(before))
    return { code: 0, msg: '', data: structuredClone(older.toReversed().slice(0, size)) }
  })
  vi.spyOn(chatApi, 'getMessagesAfter').mockImplementation(async (_chat, after, size) => {
    const newer = stored.filter(({ messageId }) => Number(messageId) > Number(after))
    return { code: 0, msg: '', data: structuredClone(newer.slice(0, size).toReversed()) }
  })
  const { vm } = mount(Chat, { global: { mocks: { $page: { el: document.body } } } })
  await vm.initData()
  await flushPromises()
  const texts = (): string[] => vm.messageList.map(({ content }) => content)
  return { vm, stored, say, asked, texts }
}

test('what was taken back while nobody told the page is gone when it looks again', async () => {
  const { vm, stored, say, texts } = await open(50)
  await vm.loadMessages()
  expect(texts()).toHaveLength(40)

  Object.assign(stored[14], { isRecall: true, content: '' })
  say(12)
  await vm.syncMessages()
  expect(texts()).toEqual(stored.slice(10).map(({ content }) => content))
})

test('news in a busy conversation ask for one page, and old messages are not asked for again', async () => {
  const { vm, say, asked } = await open(400)
  for (let page = 1; page < 12; page++) await vm.loadMessages()
  asked.mockClear()
  say(1)
  await vm.syncMessages(1)
  expect(asked).toHaveBeenCalledTimes(1)

  await vm.syncMessages()
  expect(asked.mock.calls.length).toBeLessThan(9)
})

test('who takes no part any more reads so, and keeps what was said', async () => {
  const { vm, asked, texts } = await open(3)
  asked.mockRejectedValueOnce(new Error('timeout'))
  await vm.syncMessages(1)
  expect(vm.refusal).toBe('')

  asked.mockRejectedValueOnce(new ApiError('无权访问该会话', { code: 460, msg: '', data: null }))
  await vm.syncMessages(1)
  expect([vm.refusal, texts()]).toEqual(['无权访问该会话', ['1', '2', '3']])
})

test('from a message far back the history goes on both ways, and news wait at its end', async () => {
  const { vm, stored, say, texts } = await open(1000)
  const all = (from: number, to: number) => stored.slice(from - 1, to).map(({ content }) => content)
  await vm.jumpToMessage('500', 0)
  expect([vm.scrollTarget.messageId, texts()]).toEqual(['500', all(481, 520)])

  say(1)
  await vm.syncMessages(1)
  await vm.loadMoreMessages()
  await vm.loadNewerMessages()
  expect(texts()).toEqual(all(461, 540))

  while (vm.hasNewer) await vm.loadNewerMessages()
  say(1)
  await vm.syncMessages(1)
  expect(texts()).toEqual(all(461, 1002))
})

test('what is said from far back stands behind the newest messages', async () => {
  const { vm, stored, texts } = await open(1000)
  const send = vi.spyOn(chatApi, 'sendMessage')
  onTestFinished(() => void send.mockRestore())
  send.mockImplementation(async (_chat, content, _type, _url, extras) => {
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

test('a message of which only the answer was lost stands as sent, also when the first look is lost', async () => {
  const { vm, stored, asked } = await open(3)
  const send = vi
    .spyOn(chatApi, 'sendMessage')
    .mockImplementation(async (_chat, content, _type, _url, extras) => {
      stored.push({ messageId: 4, addtime: 1, content, isMe: true, ...extras } as ChatMessage)
      asked.mockRejectedValueOnce(lost)
      throw lost
    })
  expect(await vm.send({ messageType: 0, content: '收到了吗' })).toBe(true)
  expect(vm.messageList.at(-1)).toMatchObject({ messageId: 4, content: '收到了吗', _status: 'sent' })
  expect(vm.messageList).toHaveLength(4)
  expect(send).toHaveBeenCalledTimes(1)
})

test('one look without an answer holds back no news for long', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { vm, say, asked, texts } = await open(3)
  const hang: typeof chatApi.getMessages = (_chat, _before, _size, _seen, options) =>
    new Promise((_resolve, reject) => setTimeout(reject, options?.timeout ?? 30_000, lost))
  asked.mockImplementationOnce(hang)
  say(1)
  void vm.syncMessages(1)
  await vi.advanceTimersByTimeAsync(6000)
  expect(texts()).toHaveLength(4)
})

test('news come while the older page that the reader has asked for does not', async () => {
  const { vm, say, asked, texts } = await open(50)
  const older = held<never>()
  asked.mockReturnValueOnce(older.reply)
  void vm.loadMoreMessages()
  say(1)
  await vm.syncMessages(1)
  expect(texts().at(-1)).toBe('51')
})

test.each([
  { what: 'one message', frame: { sessionId: 1, gone: [2, 2] }, left: ['1', '3', 'unsent'] },
  { what: 'all so far', frame: { sessionId: 1, gone: [0, 2] }, left: ['3', 'unsent'] },
  { what: 'those of another chat', frame: { sessionId: 2, gone: [0, 9] }, left: ['1', '2', '3', 'unsent'] },
])('what the user deletes on another phone goes here too: $what', async ({ frame, left }) => {
  const { vm, texts } = await open(3)
  vm.messageList.push({ messageId: 'temp_1', content: 'unsent' } as ListedMessage)
  events.emit('bz:message', frame)
  expect(texts()).toEqual(left)
})
