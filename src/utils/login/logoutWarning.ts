import * as storage from '@/platform/storage'
import { FORM_PREFIXES, keysUnder, FIELD_DRAFTS_PREFIX, OUTBOX_PREFIX } from './userData'

/** Text for the logout dialog that names unsent input, which would be lost; empty if there is none. */
export function logoutWarning(): string {
  const fields = keysUnder([FIELD_DRAFTS_PREFIX]).flatMap((key) =>
    Object.keys(storage.get<object>(key) ?? {}),
  )
  const profileFields = fields.filter((field) => field.startsWith('profile_')) // the others are in chats
  const lost = [
    (keysUnder(FORM_PREFIXES).length || profileFields.length) && '未提交的内容',
    (keysUnder([OUTBOX_PREFIX]).length || fields.length > profileFields.length) && '未发送的消息',
  ].filter(Boolean)
  return lost.length ? `${lost.join('和')}只保存在本机，退出后将被删除。` : ''
}
