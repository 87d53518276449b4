import * as storage from '@/platform/storage'
import { hasAccountChanged } from '@/utils/login/accountSwitch'
import { localDataOwner } from '@/utils/login/session'
import { FIELD_DRAFTS_PREFIX } from '@/utils/login/userData'

// Autosaved texts of single fields that weren't sent or saved yet: field name → text.

const storageKey = (): string => FIELD_DRAFTS_PREFIX + localDataOwner()

const allDrafts = (): Record<string, string> => storage.get<Record<string, string>>(storageKey()) ?? {}

/** The text that the user left unsent in a field, such as in a conversation. */
export const getFieldDraft = (field: string): string => allDrafts()[field] ?? ''

/** An empty text deletes the draft. Nothing is saved after a logout, or once another user has signed in. */
export function saveFieldDraft(field: string, text: string): void {
  if (!field || !localDataOwner() || hasAccountChanged() || text === getFieldDraft(field)) return

  const { [field]: _old, ...others } = allDrafts()
  const texts = text ? { ...others, [field]: text } : others
  if (Object.keys(texts).length) storage.setWithFallback(storageKey(), texts)
  else storage.remove(storageKey())
}
