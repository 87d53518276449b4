import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { networkState } from '@/utils/offline/networkState'
import { privacy } from '@/utils/privacy'
import { http } from '@/utils/request'
import { clearSearchHistory } from '@/utils/searchHistory'
import { ALBUM_FOLDER, keysUnder, LAST_VIEW_PREFIX, STICKERS_KEY } from './userData'

// The steps of leaving a device that follow the logout itself.

/**
 * An outbox for logouts without a reply: until the server hears of one, it shows others where the user is. It stores the
 * hashes of the tokens, which end these sessions and open nothing.
 */
const KEY = 'pending_logouts'

const pending = (): string[] => storage.get<string[]>(KEY) ?? []

/**
 * Removes what outlives a logout, for a user who withdraws consent or ends the account: searched words, stickers, the folder
 * chosen as photo album.
 */
export function clearPersistentData(): void {
  clearSearchHistory([])
  for (const key of [STICKERS_KEY, ...keysUnder([LAST_VIEW_PREFIX])]) storage.remove(key)
  void files.removeFolder(ALBUM_FOLDER)
  import('@/platform/indexedDb').then(({ clear }) => clear()).catch(() => {}) // see `finishPendingLogouts`
}

/** Stores a logout until `reply` has come. Over plain HTTP browsers make no hashes, but give no positions either. */
export async function queueLogout(token: string, reply: Promise<unknown>): Promise<void> {
  const tokenHash = await sha256(token)
  storage.setWithFallback(KEY, [...pending(), tokenHash])
  await reply
  removeLogout(tokenHash)
}

/** In hex. */
async function sha256(text: string): Promise<string> {
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))
  return Array.from(new Uint8Array(hash), (byte) => byte.toString(16).padStart(2, '0')).join('')
}

function removeLogout(tokenHash: string): void {
  const others = pending().filter((other) => other !== tokenHash)
  if (others.length) storage.setWithFallback(KEY, others)
  else storage.remove(KEY)
}

/** At each start: goes on where a user left without a network, or under an earlier version. */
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
      () => {}, // next time
    )
}
