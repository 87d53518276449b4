import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import type { ConversationPage } from '../conversationPage'
import ChatComposer from './ChatComposer.vue'

// `key` is "Enter" in every case, so only the other fields tell them apart. Key code 229 means
// that the input method handles the key; the last case has no `isComposing` to rely on.
test.each([
  { key: 'Enter', press: { keyCode: 13 }, sent: 1 },
  { key: 'Shift+Enter', press: { keyCode: 13, shiftKey: true }, sent: 0 },
  { key: 'Enter during an IME composition', press: { keyCode: 229, isComposing: true }, sent: 0 },
  { key: 'Enter that ends an IME composition in Safari', press: { keyCode: 229 }, sent: 0 },
])('$key sends $sent messages', async ({ press, sent }) => {
  const sendTextMessage = vi.fn()
  const page = { inputText: '明天在三号馆', quoteMessage: null, sendTextMessage }
  const composer = mount(ChatComposer, { props: { page: page as unknown as ConversationPage } })
  await composer.setData({ isVoiceMode: false })
  await composer.get('textarea').trigger('keydown', { key: 'Enter', ...press })
  expect(sendTextMessage).toHaveBeenCalledTimes(sent)
})
