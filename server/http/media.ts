import { AsyncLocalStorage } from 'node:async_hooks'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { KEY_PATTERN } from '../db/fileKeys'
import { settings } from '../settings'

export const FILE_KEY = /^[0-9a-f]{32}(_cover)?\.[a-z0-9]{1,5}$/

const OWN_FILE_URL = new RegExp(`^https?://[^/]+/files/(${KEY_PATTERN})(?:[?#].*)?$`)
const KEY_IN_HTML = new RegExp(`(src=["'])(${KEY_PATTERN})(?=["'])`, 'g')

/** Limits the length of the host, which is repeated for each picture of a list. */
const HOST_PATTERN = /^([\w.-]{1,253}|\[[\da-f:]{2,39}\])(:\d{1,5})?$/i

/** Origin under which the current request's client reaches the server. */
const origins = new AsyncLocalStorage<string>()

export function rememberOrigins(app: FastifyInstance): void {
  app.addHook('onRequest', (request, _reply, done) => {
    origins.run(originFor(request), done)
  })
}

/**
 * `PUBLIC_URL`, unless the app was opened under another address of this server, such as "localhost" before the proxy
 * is set up: its pictures would come from a server that doesn't answer yet. The `Referer` tells, because some proxies
 * replace the `Host` in all requests.
 */
function originFor({ host: sentHost, protocol, headers }: FastifyRequest): string {
  const host = HOST_PATTERN.test(sentHost) ? sentHost : 'localhost'
  const [pageOrigin, pageHost] = /^https?:\/\/([^/]+)/.exec(headers.referer ?? '') ?? []
  const [, , publicHost] = settings.publicUrl.split('/')
  if (pageOrigin && pageHost === host && host !== publicHost) return pageOrigin
  return settings.publicUrl || `${protocol}://${host}`
}

export const origin = (): string => origins.getStore() ?? settings.publicUrl

/** URL of a stored file. Other URLs and the app's own pictures stay as they are. */
export function mediaUrl(key: string | null | undefined): string {
  return key && FILE_KEY.test(key) ? `${origin()}/files/${key}` : (key ?? '')
}

/** URLs of several files, joined by ";". */
export const mediaUrls = (keys: string | null | undefined): string =>
  (keys ?? '').split(';').map(mediaUrl).join(';')

/** Value to store for a picture, video or file: its key, any other URL as it is, or "" if invalid. */
export function mediaKey(value: string): string {
  const media = value.trim()
  if (FILE_KEY.test(media)) return media
  return (
    OWN_FILE_URL.exec(media)?.[1] ?? (/^(https?:\/\/|\/static\/)[^\s;"'<>]{1,500}$/.test(media) ? media : '')
  )
}

/** Replaces the file keys in stored HTML by URLs. URLs aren't stored, since the server's address may change. */
export const resolveHtmlMedia = (html: string): string => html.replace(KEY_IN_HTML, `$1${origin()}/files/$2`)
