import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { chatApi, type ChatMessage } from '@/api/chat'
import * as events from '@/platform/events'
import { ApiError } from '@/utils/request'
import { conversationMixin } from './conversationMixin'
import type { ListedMessage } from './listedMessage'

const Chat = defineComponent({
  mixins: [conversationMixin],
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
  vm.lookForNews()
  await flushPromises()
  expect(texts()).toEqual(stored.slice(10).map(({ content }) => content))
})

test('news in a busy conversation ask for one page, and old messages are not asked for again', async () => {
  const { vm, say, asked } = await open(400)
  for (let page = 1; page < 12; page++) await vm.loadMessages()
  asked.mockClear()
  say(1)
  vm.lookForNews(1)
  await flushPromises()
  expect(asked).toHaveBeenCalledTimes(1)

  vm.lookForNews()
  await flushPromises()
  expect(asked.mock.calls.length).toBeLessThan(9)
})

test('who takes no part any more reads so, and keeps what was said', async () => {
  const { vm, asked, texts } = await open(3)
  asked.mockRejectedValueOnce(new Error('timeout'))
  vm.lookForNews(1)
  await flushPromises()
  expect(vm.refusal).toBe('')

  asked.mockRejectedValueOnce(new ApiError('无权访问该会话', { code: 460, msg: '', data: null }))
  vm.lookForNews(1)
  await flushPromises()
  expect([vm.refusal, texts()]).toEqual(['无权访问该会话', ['1', '2', '3']])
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
