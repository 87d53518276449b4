/*
 * Checks the label and text of forwarding previews. Text and voice carry no label, a picture with
 * an address needs no text, and a video without one falls back to its label.
 */
import { expect, test } from 'vitest'
import { previewOf } from './forwarding'

test.each([
  { messageType: 0, content: '你好', preview: ['', '你好'] },
  { messageType: 4, content: '|3|', preview: ['', '语音'] },
  { messageType: 1, imageUrl: 'a.jpg', preview: ['图片', ''] },
  { messageType: 8, preview: ['视频', '视频'] },
  { messageType: 7, content: '安娜|5', preview: ['名片', '安娜'] },
  { messageType: 6, preview: ['群聊邀请', '群聊邀请'] },
] as const)('the preview of message type $messageType is $preview', ({ preview, ...message }) => {
  // The row is spread last, so its fields replace these defaults.
  const { kind, text } = previewOf({ messageId: 1, content: '', imageUrl: '', ...message })
  expect([kind, text]).toEqual(preview)
})
