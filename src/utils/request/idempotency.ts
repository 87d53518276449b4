import * as storage from '@/platform/storage'
import { textHash } from '@/platform/textHash'
import { DAY_MS } from '#shared/durations'
import { localDataOwner } from '../login/session'
import { PENDING_WRITES_PREFIX } from '../login/userData'
import { randomId } from '../randomId'
import { http } from './index'
import type { ApiResponse, RequestOptions } from './types'

/** So long the server knows a name. */
const CLIENT_ID_TTL_MS = DAY_MS

/** The names of writes that may or may not have arrived, by what they say. */
type PendingWrites = Record<string, { name: string; at: number }>

/**
 * Sends a write under a name by which the server knows it again: the one under which the same `content` has got no
 * reply before, though its page or the whole app may have been closed since, else `clientId`.
 */
export async function sendWithClientId<Reply>(
  content: unknown,
  clientId: string,
  send: (clientId: string) => Promise<Reply>,
): Promise<Reply> {
  const text = JSON.stringify(content)
  const key = `${textHash(text)}_${text.length}` // the text itself may name people and their documents
  const usedId = pendingWrites()[key]?.name ?? clientId
  storePendingWrites({ ...pendingWrites(), [key]: { name: usedId, at: Date.now() } })
  const reply = await send(usedId)
  storePendingWrites(
    Object.fromEntries(Object.entries(pendingWrites()).filter(([, { name }]) => name !== usedId)),
  )
  return reply
}

const storageKey = (): string => PENDING_WRITES_PREFIX + localDataOwner()

function pendingWrites(): PendingWrites {
  const writes = Object.entries(storage.get<PendingWrites>(storageKey()) ?? {})
  return Object.fromEntries(writes.filter(([, { at }]) => Date.now() - at < CLIENT_ID_TTL_MS))
}

function storePendingWrites(writes: PendingWrites): void {
  if (Object.keys(writes).length) storage.setWithFallback(storageKey(), writes)
  else storage.remove(storageKey())
}

/**
 * Posts a form that must not count twice. Tapped again, or sent again after a lost reply, it carries the same
 * `clientId` as before; after a success an equal one is a new one. `content` is what the user made, where the form
 * differs from one try to the next: pictures get new names with each upload.
 */
export const postOnce = <Data>(
  path: string,
  form: object,
  options?: RequestOptions,
  content: unknown = form,
): Promise<ApiResponse<Data>> =>
  sendWithClientId([path, content], randomId(), (clientId) =>
    http.post<Data>(path, { ...form, clientId }, options),
  )
