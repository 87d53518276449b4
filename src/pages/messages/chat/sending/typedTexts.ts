import * as storage from '@/platform/storage'
import { isRunOver } from '@/utils/login/run'
import { keptUser } from '@/utils/login/session'
import { TYPED_PREFIX } from '@/utils/login/userData'

const storageKey = (): string => TYPED_PREFIX + keptUser()

const all = (): Record<string, string> => storage.get<Record<string, string>>(storageKey()) ?? {}

/** What the user was writing in a conversation when he left it. */
export const typedText = (conversation: string): string => all()[conversation] ?? ''

/** Nothing is written back after a logout, nor for whoever has signed in since. */
export function keepTypedText(conversation: string, text: string): void {
  if (!conversation || !keptUser() || isRunOver() || text === typedText(conversation)) return

  const { [conversation]: _old, ...others } = all()
  const texts = text ? { ...others, [conversation]: text } : others
  if (Object.keys(texts).length) storage.keep(storageKey(), texts)
  else storage.remove(storageKey())
}
