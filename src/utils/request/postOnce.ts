import { randomId } from '../randomId'
import { http } from './index'
import type { ApiResponse, RequestOptions } from './types'

/** The names of writes that may or may not have arrived, by what they say. */
const unsettled = new Map<string, string>()

/**
 * Sends a write under a name by which the server knows it again: the one under which the same `content` has got no
 * reply before, though its page may have been left since, else `clientId`.
 */
export async function sendOnce<Reply>(
  content: unknown,
  clientId: string,
  send: (clientId: string) => Promise<Reply>,
): Promise<Reply> {
  const write = JSON.stringify(content)
  const name = unsettled.get(write) ?? clientId
  unsettled.set(write, name)
  const reply = await send(name)
  for (const [known, its] of unsettled) if (its === name) unsettled.delete(known)
  return reply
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
  sendOnce([path, content], randomId(), (clientId) => http.post<Data>(path, { ...form, clientId }, options))
