/*
 * Checks that the logout warning names just the kinds of unsent input found in the storage.
 */
import { expect, test } from 'vitest'
import * as storage from '@/platform/storage'
import { logoutWarning } from './logoutWarning'

// In the last case, the field name decides: `profile_nickname` counts as form content, `user_2` as
// a message.
test.each([
  { stored: ['chat_unsent_1', 'user_info', 'unsettled_writes_1'], lost: '未发送的消息' },
  { stored: ['post_local_draft_post_lord4_a_1'], lost: '未提交的内容' },
  { stored: ['typed_order_product_7_1', 'chat_typed_1'], lost: '未提交的内容和未发送的消息' },
  { stored: ['chat_typed_1'], field: 'profile_nickname', lost: '未提交的内容' },
])(
  'with $stored in the storage, the logout dialog warns about $lost',
  ({ stored, field = 'user_2', lost }) => {
    localStorage.clear()
    expect(logoutWarning()).toBe('')
    stored.forEach((key) => storage.set(key, { [field]: '小舟' }))
    expect(logoutWarning()).toBe(`${lost}只保存在本机，退出后将被删除。`)
  },
)
