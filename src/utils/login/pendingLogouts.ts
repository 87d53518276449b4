import * as storage from '@/platform/storage'
import { networkState } from '@/utils/offline/networkState'
import { http } from '@/utils/request'

// An outbox for logouts that get no reply: as long as the server has not heard of one, it goes on showing others where the
// user is. It holds the hash of each token, which ends the session and opens nothing.

const KEY = 'pending_logouts'

const pending = (): string[] => storage.get<string[]>(KEY) ?? []

/** Keeps a logout until `reply` has come. Plain HTTP has no hashes, and no positions either: nothing is kept there. */
export async function keepUntil(reply: Promise<unknown>, token: string): Promise<void> {
  const session = await sha256(token)
  storage.keep(KEY, [...pending(), session])
  await reply
  forget(session)
}

/** SHA-256 in hex. */
async function sha256(text: string): Promise<string> {
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))
  return Array.from(new Uint8Array(hash), (byte) => byte.toString(16).padStart(2, '0')).join('')
}

function forget(session: string): void {
  const others = pending().filter((other) => other !== session)
  if (others.length) storage.keep(KEY, others)
  else storage.remove(KEY)
}

/** Sends them now, and whenever the network is back. */
export function followNetwork(): void {
  networkState.subscribeReturn(sendAll)
  void sendAll()
}

async function sendAll(): Promise<void> {
  const options = { silent: true, background: true, withoutConsent: true }
  for (const session of pending())
    await http.post('/open/auth/logout/late', { session }, options).then(
      () => forget(session),
      () => {}, // next time
    )
}
