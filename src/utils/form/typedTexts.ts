import * as storage from '@/platform/storage'
import { isRunOver } from '@/utils/login/run'
import { keptUser } from '@/utils/login/session'
import { TYPED_PREFIX } from '@/utils/login/userData'

// Autosaved texts of fields whose page is left before they are sent or saved: field name → text.

const storageKey = (): string => TYPED_PREFIX + keptUser()

const all = (): Record<string, string> => storage.get<Record<string, string>>(storageKey()) ?? {}

/** The text that the user was writing in a field when they left it, such as in a conversation. */
export const typedText = (field: string): string => all()[field] ?? ''

/** An empty text removes the record. After a logout nothing is written, nor for the next user. */
export function keepTypedText(field: string, text: string): void {
  if (!field || !keptUser() || isRunOver() || text === typedText(field)) return

  const { [field]: _old, ...others } = all()
  const texts = text ? { ...others, [field]: text } : others
  if (Object.keys(texts).length) storage.keep(storageKey(), texts)
  else storage.remove(storageKey())
}
