/*
 * Answers GET requests for the built app out of one folder. The wildcard part of the URL becomes a
 * path below the resolved root, and what is no regular file there goes to the not-found handler.
 * The name then decides the content type, and the type decides whether the reply is compressed.
 */
import { existsSync, statSync } from 'node:fs'
import { join, resolve, sep } from 'node:path'
import type { FastifyInstance } from 'fastify'
import { sendFile, sendCompressed } from '../../http/sendFile'

const MIME_TYPES: Record<string, string> = {
  html: 'text/html; charset=utf-8',
  js: 'text/javascript; charset=utf-8',
  css: 'text/css; charset=utf-8',
  json: 'application/json; charset=utf-8',
  webmanifest: 'application/manifest+json; charset=utf-8',
  txt: 'text/plain; charset=utf-8',
  svg: 'image/svg+xml',
  png: 'image/png',
  jpg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
  ico: 'image/x-icon',
  woff2: 'font/woff2',
  mp3: 'audio/mpeg',
  mp4: 'video/mp4',
  wasm: 'application/wasm',
}

/** Route of all files of the app. */
export const WEBSITE_ROUTE = '/*'

export function serveWebsite(app: FastifyInstance, folder: string): void {
  const root = resolve(folder)

  app.get<{ Params: { '*': string } }>(WEBSITE_ROUTE, (request, reply) => {
    const name = request.params['*'] || 'index.html'
    const path = join(root, name)
    // The separator matters: with the root /srv/app, a sibling such as /srv/app-old/x would pass a
    // bare prefix test. The existence check comes first because statSync throws for a missing
    // path.
    if (!path.startsWith(root + sep) || !existsSync(path) || !statSync(path).isFile())
      return reply.callNotFound()

    const type = MIME_TYPES[name.split('.').pop()!] ?? 'application/octet-stream'
    const send = /charset|svg|wasm/.test(type) ? sendCompressed : sendFile
    return send(request, reply, path, {
      'content-type': type,
      // Built files have a hash in their names. The others may change with an update, so browsers revalidate them.
      'cache-control': name.startsWith('assets/') ? 'public, max-age=31536000, immutable' : 'no-cache',
    })
  })
}
