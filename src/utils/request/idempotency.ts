import * as storage from '@/platform/storage'
import { textHash } from '@/platform/textHash'
import { DAY_MS } from '#shared/durations'
import { localDataOwner } from '../login/session'
import { PENDING_WRITES_PREFIX } from '../login/userData'
import { randomId } from '../randomId'
import { http } from './index'
import type { ApiResponse, RequestOptions } from './types'

/** How long the server remembers a `clientId`, at least: the first try may not have arrived. */
const CLIENT_ID_TTL_MS = DAY_MS

/** The `clientId` (`name`) of each unconfirmed write, by a hash of its content. */
type PendingWrites = Record<string, { name: string; at: number }>

/**
 * Idempotency: sends a write with a `clientId`, by which the server recognizes a repeated write. If the same
 * `content` has failed before, even before a restart of the app, its earlier `clientId` is used again.
 */
export async function sendWithClientId<Reply>(
  content: unknown,
  clientId: string,
  send: (clientId: string) => Promise<Reply>,
): Promise<Reply> {
  const text = JSON.stringify(content)
  const key = `${textHash(text)}_${text.length}` // a hash, because the text may contain personal data
  const write = pendingWrites()[key] ?? { name: clientId, at: Date.now() }
  const usedId = write.name
  storePendingWrites({ ...pendingWrites(), [key]: write })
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
 * Posts a form idempotently: each attempt has the same `clientId`, until one succeeds. `content` identifies the form
 * if its fields differ between attempts, such as the names of uploaded images.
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
