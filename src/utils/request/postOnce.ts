import { randomId } from '../randomId'
import { http } from './index'
import type { ApiResponse, RequestOptions } from './types'

/** The names of writes that may or may not have arrived. */
const unsettled = new Map<string, string>()

/**
 * Posts a form that must not count twice. Tapped again, or sent again after a lost reply, it carries the same
 * `clientId` as before, by which the server knows it; after a success an equal one is a new one. `content` is what
 * the user made, where the form differs from one try to the next: pictures get new names with each upload.
 */
export async function postOnce<Data>(
  path: string,
  form: object,
  options?: RequestOptions,
  content: unknown = form,
): Promise<ApiResponse<Data>> {
  const write = JSON.stringify([path, content])
  const clientId = unsettled.get(write) ?? randomId()
  unsettled.set(write, clientId)
  const reply = await http.post<Data>(path, { ...form, clientId }, options)
  unsettled.delete(write)
  return reply
}
