import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { networkState } from '@/utils/offline/networkState'
import { privacy } from '@/utils/privacy'
import { http } from '@/utils/request'
import { clearSearchHistory } from '@/utils/searchHistory'
import { THUMBNAIL_FOLDER, keysUnder, FOLLOW_LAST_VIEW_PREFIX, STICKERS_KEY } from './userData'

/**
 * Outbox of logouts that may not have reached the server, which then still shows the user's position to others.
 * Stores hashes of the tokens, which can only end their sessions.
 */
const STORAGE_KEY = 'pending_logouts'

const pending = (): string[] => storage.get<string[]>(STORAGE_KEY) ?? []

/**
 * Removes data that a logout keeps, such as stickers and the access to the photo folder. For users who
 * withdraw consent or delete their account.
 */
export function clearPersistentData(): void {
  clearSearchHistory([])
  for (const key of [STICKERS_KEY, ...keysUnder([FOLLOW_LAST_VIEW_PREFIX])]) storage.remove(key)
  void files.removeFolder(THUMBNAIL_FOLDER)
  // If this fails after a withdrawal, `finishPendingLogouts` repeats it.
  import('@/platform/indexedDb').then(({ clear }) => clear()).catch(() => {})
}

/** Stores a logout until `reply` arrives. Rejects without HTTPS, where browsers offer neither hashes nor positions. */
export async function queueLogout(token: string, reply: Promise<unknown>): Promise<void> {
  const tokenHash = await sha256(token)
  storage.setWithFallback(STORAGE_KEY, [...pending(), tokenHash])
  await reply
  removeLogout(tokenHash)
}

async function sha256(text: string): Promise<string> {
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))
  return Array.from(new Uint8Array(hash), (byte) => byte.toString(16).padStart(2, '0')).join('')
}

function removeLogout(tokenHash: string): void {
  const others = pending().filter((other) => other !== tokenHash)
  if (others.length) storage.setWithFallback(STORAGE_KEY, others)
  else storage.remove(STORAGE_KEY)
}

/** Called at each start. Sends pending logouts, and repeats the clean-up after a withdrawal of consent. */
export function finishPendingLogouts(): void {
  if (privacy.isUndecided()) clearPersistentData()
  networkState.subscribeReconnect(sendLogouts)
  void sendLogouts()
}

async function sendLogouts(): Promise<void> {
  const options = { silent: true, background: true, withoutConsent: true }
  for (const tokenHash of pending())
    await http.post('/open/auth/logout/late', { session: tokenHash }, options).then(
      () => removeLogout(tokenHash),
      () => {}, // sent again later
    )
}
