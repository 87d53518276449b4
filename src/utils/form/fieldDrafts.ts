import type { Id } from '@/api/records'
import * as storage from '@/platform/storage'
import { hasAccountChanged } from '@/utils/login/accountSwitch'
import { isLoggedIn, localDataOwner } from '@/utils/login/session'
import { FIELD_DRAFTS_PREFIX } from '@/utils/login/userData'

// Autosaved texts of single fields, by field name, until they are sent or saved.

const storageKey = (): string => FIELD_DRAFTS_PREFIX + localDataOwner()

const allDrafts = (): Record<string, string> => storage.get<Record<string, string>>(storageKey()) ?? {}

export const getFieldDraft = (field: string): string => allDrafts()[field] ?? ''

/** The message field of the private chat with a user. */
export const chatFieldOf = (userId: Id): string => `user_${userId}`

/** An empty text deletes the draft. Nothing is saved after a logout, or once another user has signed in. */
export function saveFieldDraft(field: string, text: string): void {
  if (!field || !localDataOwner() || hasAccountChanged() || text === getFieldDraft(field)) return

  const { [field]: _old, ...others } = allDrafts()
  const texts = text ? { ...others, [field]: text } : others
  if (Object.keys(texts).length) storage.setWithFallback(storageKey(), texts)
  else storage.remove(storageKey())
}

/**
 * Deletes drafts when their page closes, because the user has gone back. If the session has expired, they stay: the
 * login page may have replaced the editor.
 */
export function discardFieldDrafts(...fields: string[]): void {
  if (isLoggedIn()) for (const field of fields) saveFieldDraft(field, '')
}
